#pragma once

#include "Packages/Focal/focal_p.h"

// How an object that outlives calls knows its table: it never reaches one that was closed, or opened again, meanwhile.
class PFocal_Opening
{
public:
    explicit PFocal_Opening(const PFocal_Table& table) : m_slot(table.slot), m_serial(table.serial) {}

    // As PFocal_Call; 5589 when the table was closed.
    template <class Body>
    ErrorCode Call(GFocal_LockMode mode, Body&& body, const GLog_Place& place = GLog_Place::current()) const
    {
        return PFocal_Call(
            m_slot, mode,
            [&](PFocal_Table& table) -> ErrorCode {
                return table.serial == m_serial ? body(table) : GLog_LogError(5589, place);
            },
            place);
    }
    template <class Body>
    ErrorCode Read(Body&& body, const GLog_Place& place = GLog_Place::current()) const
    {
        return Call(GFocal_LockMode::Read, body, place);
    }
    template <class Body>
    ErrorCode Write(Body&& body, const GLog_Place& place = GLog_Place::current()) const
    {
        return Call(GFocal_LockMode::Write, body, place);
    }

private:
    int32_t m_slot;
    uint32_t m_serial;
};

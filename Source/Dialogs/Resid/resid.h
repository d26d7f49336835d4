#pragma once

#include "Platform/Base/error.h"

#include <cstdint>
#include <optional>

// The numbers of a dialog: its template and, where help has a page of another number, that one.
class GResid_ResourceId
{
public:
    GResid_ResourceId() = default;
    GResid_ResourceId(uint32_t id) : m_id(id) {}
    GResid_ResourceId(uint32_t id, uint32_t helpId) : m_id(id), m_helpId(helpId) {}

    void SetId(uint32_t id) { m_id = id; }
    void SetHelpId(uint32_t id) { m_helpId = id; }
    ErrorCode GetId(uint32_t& id) const; // ERROR_NO_RESOURCE_ID when none is set
    std::optional<uint32_t> FindId() const { return m_id; }
    std::optional<uint32_t> GetHelpId() const { return m_helpId; }

private:
    std::optional<uint32_t> m_id, m_helpId;
};

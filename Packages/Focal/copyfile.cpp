#include "Packages/Focal/focal_p.h"
#include "Platform/Base/file.h"

namespace {

ErrorCode CopyContainer(std::string_view target, std::string_view source)
{
    GFocal_Handle handle = GFOCAL_NO_TABLE;
    GLOG_TRY(GFocal_Open(source, GFocal_OpenMode::Read, handle));
    const ErrorCode code = PFocal_Call(handle, GFocal_LockMode::None, [&](PFocal_Table& table) -> ErrorCode {
        if (!table.HasFlag(PFOCAL_CODED_EXTRACT)) return GLOG_FAIL(5638);
        return GIfile_Compact(table.file.get(), target);
    });
    const ErrorCode closed = GFocal_Close(handle);
    GLOG_TRY(code);
    return closed;
}

// The storage of the codes is decided anew by the first append; numbers keep minimum and scale.
ErrorCode RemoveRecords(std::string_view path)
{
    GFocal_Handle handle = GFOCAL_NO_TABLE;
    GLOG_TRY(GFocal_Open(path, GFocal_OpenMode::Write, handle));
    const ErrorCode code = PFocal_Call(handle, GFocal_LockMode::None, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CloseExtractBuffers(false));
        GLOG_TRY(GIfile_DeleteSubfile(table.file.get(), PFOCAL_EXTRACT_CODES));
        if (table.HasFlag(PFOCAL_NUMERIC_EXTRACT))
            GLOG_TRY(GIfile_DeleteSubfile(table.file.get(), PFOCAL_EXTRACT_NUMBERS));
        table.extract.recordCount = 0;
        table.extract.bitsPerCode = 0;
        table.extract.codeStorage = GFocal_CodeStorage::Undecided;
        table.extract.numberKind = 32;
        table.extract.writable = true;
        table.changed = true;
        return table.WriteExtractRecord();
    });
    const ErrorCode closed = GFocal_Close(handle);
    GLOG_TRY(code);
    return closed;
}

} // namespace

ErrorCode GFocal_CopyExtractTable(std::string_view target, std::string_view source, int32_t guard)
{
    return GLog_Guard([&]() -> ErrorCode {
        if (guard != GFocal_CopyExtractGuard) return GLOG_FAIL(5012);
        if (FileExists(target)) return GLOG_FAIL(5010);
        GLOG_TRY(CopyContainer(target, source));
        if (const ErrorCode code = RemoveRecords(target)) {
            static_cast<void>(RemoveFile(target));
            return GLOG_FAIL(code);
        }
        return 0;
    });
}

#pragma once

#include "Packages/Trans/options.h"

#include <iosfwd>
#include <span>
#include <string>

class GStatus_Reporter;
class GZview_View;
class GZvfilt_Filter;

// Writes a view in another format. The caller has it prepare a filter and the options, chooses what to export, and
// calls one of the exports. Each answers 5012 for what it does not offer.
class GTrans_Translator : public GPtr_Object
{
public:
    virtual ErrorCode QueryInfo(int32_t& info);
    // Sets what the format can hold.
    virtual ErrorCode InitFilter(GZvfilt_Filter& filter) = 0;
    // Sets what the format needs; most need nothing.
    virtual ErrorCode InitOptions(GTrans_Options&) { return 0; }
    // Into the first of the files.
    virtual ErrorCode ExportFile(GZview_View& view, GZvfilt_Filter& filter, const GTrans_Options& options,
                                 std::span<const std::string> paths);
    // The reporter, if there is one, learns how far the export is.
    virtual ErrorCode ExportStream(GZview_View& view, GZvfilt_Filter& filter, const GTrans_Options& options,
                                   std::ostream& stream, GStatus_Reporter* reporter) = 0;
};

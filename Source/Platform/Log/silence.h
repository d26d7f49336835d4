#pragma once

// For work that is done ahead of its turn. As long as this lives, the failures of its thread leave neither entries nor
// a message in the log, which may hold those of the failure that counts.
class GLog_Silence
{
public:
    GLog_Silence();
    ~GLog_Silence();
    GLog_Silence(const GLog_Silence&) = delete;
    GLog_Silence& operator=(const GLog_Silence&) = delete;
};

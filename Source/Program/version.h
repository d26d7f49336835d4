#pragma once

inline constexpr int MAJOR_VERSION = 7, MINOR_VERSION = 0, BUILD = 2491;

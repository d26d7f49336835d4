#pragma once

// The table engine, as the rest of the program includes it.

#include "Packages/Focal/annotations.h"
#include "Packages/Focal/cells.h"
#include "Packages/Focal/groupplan.h"
#include "Packages/Focal/maps.h"
#include "Packages/Focal/merge.h"
#include "Packages/Focal/structure.h"
#include "Packages/Focal/table.h"
#include "Packages/Focal/validate.h"

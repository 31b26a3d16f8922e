// What a driver is given to cut.
#pragma once

#include "cutting/catalogue/sheet_placement.h"
#include "foundation/file_path.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

class CVX_VornCutJob;
class CVX_VornCutJobList;
class CVX_VornCutter;
class CVX_VornProject;

// A job that came over the local network, in the machine's own language.
struct PreparedJob {
    std::vector<std::string> blocks;
};

enum class JobMode : int32_t { Plain = 0, PrintAndCut = 1 };

// All that belongs to one job, for the driver of its cutter. Whoever starts the job makes the record, and the driver
// keeps a copy. What it points to must live until the job is over.
struct JobRecord {
    CVX_VornProject* project = nullptr;
    CVX_VornCutJob* job = nullptr;      // none with a prepared job
    CVX_VornCutJobList* list = nullptr; // that it belongs to
    SheetPlacement sheet = {};
    JobMode mode = JobMode::Plain;
    bool laser_preview = false;                       // the laser pointer traces the job, and nothing is cut
    std::optional<CVX_FilePath> output = {};          // the job is saved there; none: it is cut
    std::shared_ptr<const PreparedJob> prepared = {}; // sent in place of the project's commands
};

SheetPlacement PlaceSheet(const CVX_VornProject& project, const CVX_VornCutter& cutter); // no marks were read

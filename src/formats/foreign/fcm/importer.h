// An FCM file as a group with a shape for each piece, where the file has them, and more where shapes cross.
// Tried with files made by hand only.
#pragma once

#include "formats/foreign/foreign_importer.h"

class CVX_VornObjectImporterFcm : public ForeignImporter {
public:
    ObjectPtr Import(const CVX_FilePath& file, ImportFlags flags = {}) override; // of a damaged file, what came first
};

// An embroidery design as a folder with one shape for each block of stitches, stroked in the thread's color. SEW, HUS
// and VIP files were tried with ones made by hand only.
#pragma once

#include "formats/foreign/embroidery/pattern.h"
#include "formats/foreign/foreign_importer.h"

class EmbroideryImporter : public ForeignImporter {
public:
    explicit EmbroideryImporter(embroidery::StitchReader read) : read_(read) {}
    ObjectPtr Import(const CVX_FilePath& file, ImportFlags flags = {}) override;

private:
    const embroidery::StitchReader read_;
};

template<embroidery::StitchReader read>
struct EmbroideryImporterWith : EmbroideryImporter {
    EmbroideryImporterWith() : EmbroideryImporter(read) {}
};

using CVX_VornObjectImporterPes = EmbroideryImporterWith<embroidery::ReadPes>;
using CVX_VornObjectImporterDst = EmbroideryImporterWith<embroidery::ReadDst>;
using CVX_VornObjectImporterExp = EmbroideryImporterWith<embroidery::ReadExp>;
using CVX_VornObjectImporterJef = EmbroideryImporterWith<embroidery::ReadJef>;
using CVX_VornObjectImporterSew = EmbroideryImporterWith<embroidery::ReadSew>;
using CVX_VornObjectImporterXxx = EmbroideryImporterWith<embroidery::ReadXxx>;
using CVX_VornObjectImporterHus = EmbroideryImporterWith<embroidery::ReadHus>;
using CVX_VornObjectImporterVip = EmbroideryImporterWith<embroidery::ReadVip>;

// Where the program keeps what belongs to the user.
#pragma once

#include "foundation/file_path.h"

// All folders are absolute paths. Those in "Quorvanta PLENAR" lie in the user's documents.
struct CVX_VornAppFolderSet {
    CVX_FilePath program; // of the running program
    CVX_FilePath user;    // "Quorvanta PLENAR"
    CVX_FilePath shared;  // of all users: old presets
    CVX_FilePath vendor;  // of all users: "Setup", "Library" and "Artwork"
    CVX_FilePath assets;  // of this running copy alone
    CVX_FilePath logs;

    // What the user makes and collects
    CVX_FilePath my_projects, my_designs, my_fonts, my_patterns, my_mats;
    CVX_FilePath design_downloads, font_downloads, pattern_downloads, project_downloads;
    CVX_FilePath design_site, second_design_site, kvt_shapes, kvt_projects; // from partners
    CVX_FilePath pens, palettes, mats, gradients, line_styles, presets, cut_plugins;

    // What the program keeps
    CVX_FilePath data, favorites, product;
    CVX_FilePath prefs; // of the cutters, and the custom colours
    CVX_FilePath recovery, spool;
    CVX_FilePath recent;

    void CreateFolders() const;           // those that are missing
    void RemoveStaleAssetFolders() const; // of copies that no longer run
    void RemoveOwnAssetFolder() const;    // unless another copy runs: what it pasted may still lie there
};

const CVX_VornAppFolderSet& GetAppFolderSet();

CVX_FilePath GetImportFolder(); // where other programs put what they hand over

// What sets one brand apart from the next: a row of the table in tables/brands.cpp.
#pragma once

#include "cutting/catalogue/brand.h"
#include "cutting/catalogue/cutter.h"

#include <cstdint>
#include <initializer_list>
#include <span>

struct ModelClass;

struct BrandModel {
    static constexpr int32_t own_row = -1;

    const wchar_t* name;
    const ModelClass* model;
    int32_t index = own_row;               // that it has as the current model
    int32_t cut_like = own_row;            // it is cut with the settings of the model in that row
    const wchar_t* preset_files = nullptr; // their names, where they don't have the model's
};

// How levels of speed or pressure relate to what the machine gets and what the user reads.
constexpr int32_t SameLevel(int32_t level)
{
    return level;
}
struct LevelScale {
    int32_t (*to_device)(int32_t level) = SameLevel;
    int32_t (*to_level)(int32_t value) = SameLevel;
    const wchar_t* text = L"%d";
    int32_t (*to_shown)(int32_t level) = to_device;
};

// Where some models differ from their brand
struct ModelLevels {
    ModelSet models;
    LevelRange speed, pressure;
    int32_t origin_corner = -1; // an OriginCorner; -1: the brand's
    const LevelScale* speed_scale = nullptr;
};

// How the mat lies in the machine: see CVX_VornCutter::MapPoint.
enum class MatMapping { Standard, ICraft, Roland, Graphtec, KnkForce, Silhouette, Pembrolin, Pazzles, PazzlesVue };

// That the preview draws beside a vertical mat: at its top, or at its bottom
enum class FeedArrows { None, Near, Far };

// Which texts select a model
enum class ModelTexts { Names, Shown, Reported, Any, None };

struct CutterBrand {
    Brand id;
    std::wstring_view name; // also that of the preference file
    std::wstring_view key;  // in files and in the registry
    int32_t origin_corner;  // an OriginCorner
    LevelRange speed, pressure;
    std::initializer_list<BrandModel> models;
    struct {
        std::wstring_view full_name = {}; // for the user, where it is another
        std::initializer_list<BrandModel> unlisted = {};
        int32_t other = 0; // the row whose settings an unknown index gets, unless an unlisted model has none
        MatMapping mapping = MatMapping::Standard;
        bool fed_sideways = false;      // its mat is turned when those of other brands aren't
        ModelSet four_mark_models = {}; // corrected by a perspective
        const LevelScale* speed_scale = nullptr;
        const LevelScale* pressure_scale = nullptr;
        std::span<const ModelLevels> levels = {};
        Bounds margins = {};

        std::initializer_list<const wchar_t*> shown = {};    // in lists, in place of the models' names
        std::initializer_list<const wchar_t*> reported = {}; // by GetModelName, by index
        ModelTexts selected_by = ModelTexts::Names;
        int32_t first_index = 0; // of a new cutter
        int32_t only_index = -1; // there is no other
        // By index, where drivers know the machines by other numbers; the last one is that of all further models
        std::initializer_list<int32_t> driver_models = {};
        FeedArrows feed_arrows = FeedArrows::Near;
    } more = {};
};

std::span<const CutterBrand> GetCutterBrands();

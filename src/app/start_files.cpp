#include "app/start_files.h"

#include "document/project/project.h"
#include "foundation/settings/preferences.h"
#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

// ---- The edition ----

std::optional<Edition> ReadInstallerXml(const CVX_FilePath& path)
{
    static constexpr const wchar_t* bundles[] = {nullptr,   L"gcc",    L"craft",     L"sign",
                                                 L"studio", L"school", L"quorvanta", L"tenneth"};
    static constexpr const wchar_t* units[] = {L"in", L"mm", L"cm"};
    CVX_XmlReader reader;
    if (!path.Exists() || !reader.Open(path) || !reader.GetRoot())
        return std::nullopt;
    Edition edition{.units = GetDesktopUnits()};
    for (const CVX_XmlElement& element : CVX_XmlNodeList(reader.GetRoot())) {
        if (!element.IsNamed("vorn_install"))
            continue;
        ReadAttribute(element, "bundle", edition.bundle, bundles);
        ReadAttribute(element, "units", edition.units, units);
    }
    return edition;
}

MatUnits GetDesktopUnits()
{
    std::string_view locale; // "de_DE.UTF-8"
    for (const char* variable : {"LC_ALL", "LC_MEASUREMENT", "LANG"}) {
        if (const char* value = std::getenv(variable); value && locale.empty())
            locale = value;
    }
    const size_t mark = locale.find('_');
    const std::string_view region = mark == locale.npos ? "" : locale.substr(mark + 1, 2);
    return region.empty() || region == "US" || region == "LR" || region == "MM" ? MatUnits::Inches
                                                                                : MatUnits::Millimeters;
}

void ApplyEditionDefaults(const Edition& edition)
{
    CVX_VornPreferences& preferences = GetPreferences();
    const auto set_largest_mat = [](int32_t width, int32_t height) { // thousandths of an inch
        MaximumMatWidth = width;
        MaximumMatHeight = height;
    };
    const auto set_a3 = [&] {
        preferences.last_mat_xu = 1654;
        preferences.last_mat_yu = 1169;
        preferences.last_material_wu = 16540;
        preferences.last_material_hu = 11690;
        preferences.last_mat_units = edition.units;
    };
    switch (edition.bundle) {
    case 1:
        set_largest_mat(590'560, 72'050);
        if (preferences.first_run) {
            preferences.last_mat_units = edition.units;
            preferences.simplify_thresh = 10;
        }
        break;
    case 2:
    case 4:
        set_largest_mat(edition.bundle == 2 ? 72'000 : 196'850, 72'000);
        if (preferences.first_run) {
            set_a3();
            preferences.SetUsualGrid(MatUnits::Millimeters);
        }
        break;
    case 6:
        set_a3();
        if (preferences.first_run)
            preferences.SetUsualGrid(MatUnits::Millimeters);
        break;
    default: break;
    }
}

// ---- The language ----

std::optional<std::wstring> ReadSetupLanguageFile(const CVX_FilePath& path)
{
    if (path.IsEmpty() || !path.Exists())
        return std::nullopt;
    std::string code = path.ReadAll().value_or("");
    code = code.substr(0, std::min<size_t>(code.find(';'), 10));
    std::ranges::replace(code, '_', '-');
    std::wstring language = FromAnsi(code);
    std::ranges::transform(language, language.begin(), ToUpper);
    path.Delete();
    return language;
}

#include "formats/legacy/older_documents.h"
#include "formats/native/damage.h"

static const std::string Version1 = R"(<xml><vornatel><cricut_data>
<group_data x="1" y="1" w="3" h="2" angle="20" flip="true" keep_aspect_ratio="true">
<glyph x="0" y="0" w="1" h="2" advance_width="600" style="shadow_blackout" shadow_size="3" keep_aspect_ratio="true">
<outlines emw="1024" emh="1024"><path t="e" xmin="0"><pt x="0" y="0" t="c"/><pt x="300" y="-90" t="co"/>
<pt x="600" y="200" t="co"/><pt x="600" y="900" t="l"/><pt x="0" y="900" t="l"/></path>
<path t="u"><pt x="100" y="300"/><pt x="300" y="300"/><pt x="200" y="600"/></path></outlines></glyph>
<shape_svg x="1" w="2" h="1" angle="45" style="shadow"><outlines emw="200" emh="100">
<path t="u"><pt x="0" y="0"/><pt x="200" y="0"/><pt x="100" y="100"/></path></outlines></shape_svg>
</group_data></cricut_data></vornatel></xml>)";

// What version 2 writes is of the first generation of version 3, too.
TEST_F(Documents, OfOlderVersionsAreReadWhateverIsInThem)
{
    RegisterOnce();
    RegisterMediaImporters();
    FillPage(page);
    for (const auto& [written_as, read_as] : {std::pair(L"vtel", L"vtel"),
                                              {L"vtel2", L"vtel2"},
                                              {L"vtel2", L"vtel3"},
                                              {L"vtel3", L"vtel3"},
                                              {L"vtel4", L"vtel4"}}) {
        const CVX_FilePath whole(folder.Path(std::wstring(L"whole.") + written_as));
        const CVX_FilePath damaged(folder.Path(std::wstring(L"damaged.") + read_as));
        ASSERT_TRUE(whole.HasExtension({L"vtel"}) ? whole.WriteAll(Version1, true)
                                                  : CVX_VornVtelWriter().Save(whole, project, OmitPreview));
        Damage damage(*whole.ReadAll());
        int opened_ones = 0;
        for (int time = 0; time < Times(24); ++time) {
            ASSERT_TRUE(damaged.WriteAll(damage.Next(), true));
            CVX_VornProject read;
            opened_ones += CVX_VornVtelReader().Load(damaged, read, 0);
            if (time % 4 == 0)
                CVX_VornVtelWriter().Save(damaged, read, PreviewFirstPage);
        }
        EXPECT_GT(opened_ones, Times(24) / 8) << read_as;
    }
}

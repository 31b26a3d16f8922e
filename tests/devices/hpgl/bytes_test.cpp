// What each family of machines is sent, to the blank.

#include "platform/system/text.h"
#include "testing/cutter_rig.h"

#include <gtest/gtest.h>

namespace {

// Checks the exact text a cutter gets, by running one piece of work on a rig per row and comparing
// the byte log with the row's string. ExpectEach prepares the rigs alike and then calls the work,
// so a work function can override those settings and can also trim the log before it is compared.
// A row gives the brand key, the model's index within that brand and the expected text, in which
// blanks count. Pieces that recur in many rows are constants declared before the tests.
struct Expected {
    const wchar_t* brand;
    int32_t model;
    std::string bytes;
};

// Makes a new rig for each row, so nothing set or sent for one machine reaches the next. A
// mismatch does not end the loop.
void ExpectEach(std::initializer_list<Expected> rows, const std::function<void(CutterRig&)>& work)
{
    for (const Expected& row : rows) {
        SCOPED_TRACE(ToUtf8(row.brand) + " " + std::to_string(row.model));
        CutterRig rig(row.brand, row.model);
        rig.settings().software_speed = true;
        // With no origin offset, blade offset or overcut, the points sent are those drawn, apart
        // from a family's own change of axes.
        rig.settings().origin_offset_x = rig.settings().origin_offset_y = 0;
        rig.tool().offset = rig.tool().overcut = 0;
        // Three unequal values, so a driver that mixes them up is caught: quorvanta shows the up
        // speed as US9, the cutting speed as VS17 and the pressure as !FS33.
        rig.tool().speed = 17;
        rig.tool().pressure = 33;
        rig.tool().up_speed = 9;
        work(rig);
        EXPECT_EQ(rig.machine.bytes, row.bytes);
    }
}

void CutAnAngle(CutterRig& rig)
{
    rig.AddLinesInSteps({{100, 200}, {1100, 200}, {1100, 700}});
    EXPECT_TRUE(rig.Cut());
}

const std::string dmpl = ";:H A L0 ECN U ";
const std::string hpgl_angle = "PU100,200;PD1100,200;PD1100,700;", dmpl_angle = "U100,200 D1100,200 D1100,700 ";
const std::string short_angle = "U100,200;D1100,200;D1100,700;";
// Both speeds are 17 here: the rows built on this string expect the cutting speed in US too, not
// the up speed of 9.
const std::string speeds = "US17;VS17;!FS33;";

TEST(HpglBytes, OneSmallJob)
{
    // Some rows change the points as well as the wording. Roland swaps the axes, so 100,200
    // becomes 200,100; janome negates x, so it becomes -100,200; dika puts both cuts behind one D.
    // In the Gerber and Roland rows the escape character and the E after it are separate literals,
    // because E is a hex digit and would be read as part of the escape.
    ExpectEach(
        {
            {L"quorvanta", 0, "IN;US9;VS17;!FS33;P0;US9;VS17;!FS33;" + short_angle + "U0,0;@;"},
            {L"hefeikaxing", 0, "IN;US9;VS17;!FS33;US9;VS17;!FS33;" + hpgl_angle + "PU0,0;PG;"},
            {L"artsign", 0, "IN;PA;PU;PU100,200;" + hpgl_angle + "PU0,0;PG;"},
            {L"dgi", 0, "IN;PU;SP1;PR;PU100,200;" + hpgl_angle + "PU0,0;PU;"},
            {L"liyu", 0, "IN;PA;PU;PU100,200;" + hpgl_angle + "PU0,0;!PG;"},
            {L"rheinstern", 0, "IN;PA;PU;PU100,200;" + hpgl_angle + "PU0,0;PG;"},
            {L"bridge", 0, dmpl + "U100,200 " + dmpl_angle + "U0,0 U F @ "},
            {L"secabo", 0, dmpl + "U100,200;" + short_angle + "U0,0;!PG;"},
            {L"secabo", 1, "IN;PA;PU;PU100,200;" + hpgl_angle + "PU0,0;PG;"},
            {L"cuyi", 0, "IN;PA;PU;" + hpgl_angle + "PU0,0;!PG;"},
            {L"goldcut", 0, dmpl + "U100,200 " + dmpl_angle + "U0,0 U F @ "},
            {L"momo", 0, dmpl + "U100,200 " + dmpl_angle + "U0,0 U F @ "},
            {L"pazzlesmighty", 0, dmpl + "U100,200 " + dmpl_angle + "U0,0 U F @ "},
            {L"anagraphexpress", 0, "IN;PA;" + speeds + hpgl_angle + "PU0,0;!PG;"},
            {L"dika", 0, dmpl + "P1;" + speeds + " U100,200 D1100,200 ,1100,700 U0,0 U F @ "},
            {L"plottergeneric", 0, "IN;PA;" + speeds + hpgl_angle + "PU0,0;!PG;"},
            {L"plottergeneric", 1, dmpl + "P1;" + speeds + " U100,200 D1100,200 ,1100,700 U0,0 U F @ "},
            {L"helo", 0, dmpl + "P1;" + speeds + "U100,200 D1100,200,1100,700 U0,0  U F @ "},
            {L"ASC365", 0, dmpl + dmpl_angle + "U0,0  U F @ "},
            {L"Gercutter", 0, dmpl + hpgl_angle + "PU0,0;;!PG;"},
            {L"copam", 0, "IN;PA;PU;PU100,200;" + hpgl_angle + "PU0,0;PG;"},
            {L"uscutter", 2, dmpl + "PU100,200;" + hpgl_angle + "PU0,0;!PG;"},
            {L"uscutter", 3, "IN;PA;U100,200 " + dmpl_angle + "U0,0 U F @ "},
            {L"uscutter", 4, dmpl + "U100,200 " + dmpl_angle + "U0,0 U F @ "},
            {L"uscutter", 7, "IN;PA;U100,200;" + short_angle + "U0,0;@;"},
            {L"uscutter", 12, "IN;PA;PU;PU100,200;" + hpgl_angle + "PU0,0;PG;"},
            {L"croccut", 0, dmpl + hpgl_angle + "PU0,0;!PG;"},
            {L"saga", 0, ";:H A L0 ECN;" + hpgl_angle + "PU0,0;!PG;"},
            {L"saga", 1, "IN;" + hpgl_angle + "PU0,0;!PG;"},
            {L"bascocut", 0, ";:H A L0 ECN U;" + short_angle + "U0,0; U @;"},
            {L"mycut", 0, "IN;" + hpgl_angle + "PU0,0; PG;"},
            {L"foison", 0, dmpl + "PA;P1;" + speeds + short_angle + "U0,0;!PG;"},
            {L"knk", 2, "MX;PN1;PA;SLF;P1;" + speeds + short_angle + "U0,0; !PG;"},
            {L"knk", 3, "IN;PA;" + hpgl_angle + "PU0,0;@;"},
            {L"knk", 4, "ZG;PN1;PA;SLF;P1;" + speeds + short_angle + "U0,0; !PG;"},
            {L"knkorbit", 0, "MODE1;MEN0;US17;VS17;FS33;US17;VS17;FS33;" + short_angle + "U0,0;@;"},
            {L"silverbullet", 0, dmpl + "PA;" + speeds + short_angle + "U0,0;!PG;"},
            {L"silverbullet", 1, "IN;PA;SP1;" + speeds + short_angle + "U0,0;!PG;"},
            {L"blackcat", 3, "CO" + dmpl + "P1;" + speeds + short_angle + "U0,0;!PG;"},
            {L"foison_koala", 0, dmpl + "P1;" + speeds + "U100,200;D1100,200 ,1100,700 U0,0;!PG;"},
            {L"janome", 0, dmpl + "P1;" + speeds + "U-100,200;D-1100,200 ,-1100,700 U0,0;!PG;"},
            {L"gotadetinta", 0, dmpl + "P1;" + speeds + "U100,200;D1100,200 ,1100,700 SP1;U0,0;!PG;"},
            {L"summa", 0, "IN;PA;P0;VS17;FS33;" + hpgl_angle + "PU0,0; PG;"},
            {L"summa", 1, ";: ECN A P0 V17;BP33;" + dmpl_angle + "U0,0 U @ "},
            {L"cutok", 0, "IN;LT;SP1;\r\nPA;PU0,0;PU100,200;PD1100,200,1100,700;PA;PU0,0;PG;"},
            {L"vinylexpress", 4, "IN;PA;" + hpgl_angle + "PU0,0;PG;"},
            {L"Gerber", 0,
             "\x1B"
             "E\x1B%-12345X@PJL ENTER LANGUAGE = CAMMGL3\n\x03;IN;US17;VS17;PA;" +
                 hpgl_angle + "PU0,0;"},
            {L"Roland", 7,
             "\x1B"
             "E\x1B%-12345X@PJL RESET\n@PJL ENTER LANGUAGE=CAMMGL3\nIN;VS1.7;PA;!ST1,0;VS17;!FS33;"
             "PU200,100;PD200,1100;PD700,1100;PU0,0;\x1B%-12345X@PJL RESET\n@PJL ENTER LANGUAGE=RESET\n"},
        },
        CutAnAngle);
}

TEST(HpglBytes, JobsThatDependOnMoreSettings)
{
    const std::string gcc_job = "IN;PA;AS0.7;TO0.275;AB;SP0;TO0.275;VS51;FS165;" + hpgl_angle + "PU0,0;PG;";
    ExpectEach(
        {
            {L"gcc", 2, gcc_job},
            {L"gcc", 14, "\x1B.H1:" + gcc_job + "\x1B.H0:"},
            {L"knk_force", 0,
             "LED 255,255,255;tool=0; us=9; ds=17; ps=5; ls=6;dp=310;dp=310;U 100,200;D 1100,200;D 1100,700;U 0,0;"},
            {L"mastervinylcutter", 0, dmpl + "V10 U100,200 " + dmpl_angle + "U0,0 U F @ "},
            {L"focusbinding", 0, dmpl + "P1;" + speeds + " U100,200 D1100,200 ,1100,700 U0,0 U F @ "},
        },
        [](CutterRig& rig) {
            // Set before the cut so that the job picks them up. The language applies to all the
            // rows, yet the gcc text stays HPGL. In the knk_force text the values can be told
            // apart: up speed 9, cutting speed 17, plunge speed 5 and lift speed 6.
            rig.settings().command_language = CommandLanguage::Dmpl;
            rig.tool().quality = 1;
            rig.tool().offset_index = 3;
            rig.tool().plunge_speed = 5;
            rig.tool().lift_speed = 6;
            rig.tool().start_depth = 10;
            CutAnAngle(rig);
        });
}

TEST(HpglBytes, TheHeadAdvancesOrStays)
{
    // Makes the work for one end action. The inner function holds its own copy of the action,
    // because ExpectEach calls it after this outer call has returned.
    const auto cut_and_keep_end = [](EndAction action) {
        return [action](CutterRig& rig) {
            // One inch is now 1016 steps, so the 2116 in the first rows is the angle's far side at
            // 1100 plus one inch.
            rig.settings().SetStepsPerInch(1016);
            rig.jobs.choices.end_action = action;
            CutAnAngle(rig);
            // Keeps what follows the last point, whose text is eight characters long. The first
            // match is the right one: quorvanta repeats the point when the head stays, and that
            // repeat has to survive.
            rig.machine.bytes.erase(0, rig.machine.bytes.find("1100,700") + 8);
        };
    };
    // pazzlesmighty goes back to the origin even when told to advance, and knk_force advances
    // along the other axis: 700 + 1016 = 1716.
    ExpectEach({{L"quorvanta", 0, ";U2116,0;@;"},
                {L"artsign", 0, ";PU2116,0;PG;"},
                {L"bridge", 0, " U2116,0 U F @ "},
                {L"helo", 0, " U2116,0  U F @ "},
                {L"Gercutter", 0, ";PU2116,0;;!PG;"},
                {L"pazzlesmighty", 0, " U0,0 U F @ "},
                {L"knk_force", 0, ";U 0,1716;"}},
               cut_and_keep_end(EndAction::Advance));
    ExpectEach({{L"quorvanta", 0, ";U1100,700;@;"},
                {L"artsign", 0, ";;PG;"},
                {L"dgi", 0, ";PU;"},
                {L"bridge", 0, "  U F @ "},
                {L"gcc", 2, ";PU;PG;"},
                {L"gccicraft", 0, ";PU0,0;PG;"},
                {L"knk_force", 0, "; UP;"}},
               cut_and_keep_end(EndAction::Nothing));
}

TEST(HpglBytes, NearPointsAreDroppedByEachFamilysRule)
{
    // 502,2 lies less than three steps from 500,0. anagraphexpress leaves it out, saga sends it.
    ExpectEach({{L"anagraphexpress", 0, "PD500,0;PD900,0;"}, {L"saga", 0, "PD500,0;PD502,2;PD900,0;"}},
               [](CutterRig& rig) {
                   rig.AddLinesInSteps({{0, 0}, {500, 0}, {502, 2}, {900, 0}});
                   EXPECT_TRUE(rig.Cut());
                   std::string& bytes = rig.machine.bytes;
                   bytes = bytes.substr(bytes.find("PD"), bytes.rfind("PU") - bytes.find("PD"));
               });
}

TEST(HpglBytes, TheConnectionTest)
{
    ExpectEach(
        {
            {L"quorvanta", 0, "IN;US8;U0,500;U0,0;@;@;"},
            {L"cotek", 0, "IN;PA;PU;PU0,500;PU0,0;PG;"},
            {L"dgi", 0, "IN;PU;SP1;PRPU0,500;PU0,0;!PG;"},
            {L"jinka", 0, dmpl + "V10 U0,500 U0,0 U F @ U "},
            {L"uscutter", 9, dmpl + " PU0,500; PU0,0; !PG;"},
            {L"gccicraft", 0, "\x1B.R99:IN;VS21;PA;PU0,500;PU500,500;PG;"},
            {L"knk", 3, "IN;PA;US14;PU0,500;PU0,0;@;"},
            {L"summa", 1, ";:ECN A U0,100 D0,101 U0,0 U e "},
        },
        [](CutterRig& rig) {
            // Nothing opened the machine before this call, so TestCut has to open it and also
            // close it again.
            EXPECT_TRUE(rig.device->TestCut(&rig.project));
            EXPECT_EQ(rig.machine.finished_jobs, 1);
            EXPECT_FALSE(rig.machine.is_open);
        });
    ExpectEach({{L"gccicraft", 0,
                 "\x1B.R99:IN;PA;SP0;PU86,200;PD314,200;PU200,86;PD200,314;PU86,200;PD314,200;PU200,86;PD200,314;"
                 "PU0,0;PD0,400;PD400,400;PD400,0;PD0,0;PD0,400;PD400,400;PD400,0;PD0,0;PU;PG;"}},
               [](CutterRig& rig) {
                   rig.settings().software_speed = false;
                   // Two passes draw the whole cross twice, then go round the square twice without
                   // lifting in between.
                   rig.tool().passes = 2;
                   EXPECT_TRUE(rig.device->TestPattern(&rig.project, *rig.device->GetSettings().GetCutTool(0)));
               });
}

TEST(HpglBytes, ASessionOfJogs)
{
    // The same moves are written differently. quorvanta sends absolute points. Model 9 of uscutter
    // sends the change since the last point, each as a whole job, so from 0,300 the target
    // 1000,2000 becomes 1000,1700. knk_force swaps the axes.
    ExpectEach(
        {
            {L"quorvanta", 0, "IN;U50,0;U50,300;U0,300;U1000,2000;U0,0;@;"},
            {L"artsign", 0, "IN;PA;PU;PU50,0;PU50,300;PU0,300;PU1000,2000;PU0,0;!PG;"},
            {L"bridge", 0, dmpl + "U50,0 U50,300 U0,300 U1000,2000 U0,0 U F @ "},
            {L"helo", 0, dmpl + "P1;US97;U50,0 U50,300 U0,300 U1010,1980 U0,0 UF @ "},
            {L"saga", 1, "IN;P1;US500;PU50,0;PU50,300;PU0,300;PU1010,1980;U0,0;!PG; "},
            {L"uscutter", 9,
             dmpl + "PU50,0;!PG;" + dmpl + "PU0,300;!PG;" + dmpl + "PU-50,0;!PG;" + dmpl + "PU1000,1700;!PG;" + dmpl +
                 "PU-1000,-2000;!PG;"},
            {L"gcc", 14, "\x1B.H1:IN;PA;SP0;VS15;PU-50,0;PU-50,-300;PU0,-300;PU1000,2000;PU0,0;NR;"},
            {L"Roland", 0, "IN;PA;PU0,50;PU-300,50;PU-300,0;PU1000,2000;"},
            {L"knk", 4, "ZG;PN1;PA;SLF;P1;US11;VS11;SLN;U50,0;U50,300;U0,300;U1010,1980;SLF;U0,0; !PG;"},
            {L"knk_force", 0, "LED 255, 255, 255;U 0,50;U 300,50;U 300,0;U 1850,2228;U 0,0;"},
            {L"silverbullet", 1, "IN;PA;US67;U50,0;U50,300;U0,300;U990,1980;SP1;U0,0;!PG;"},
            {L"janome", 0, dmpl + "P1;US500;VS500;U50,0;U50,-300;U0,-300;U-1010,2020;U0,0;!PG; "},
            {L"cutok", 0, "IN;LT;SP1;PU50,0;PU50,300;PU0,300;PU990,2020;PA;PU0,0;PG; "},
        },
        [](CutterRig& rig) {
            // Small and unequal, so a row shows the sign and axis its family applies: helo turns
            // 1000,2000 into 1010,1980, silverbullet into 990,1980, and quorvanta leaves it alone.
            rig.settings().laser_offset_x = 10;
            rig.settings().laser_offset_y = 20;
            CVX_VornDevice& device = *rig.device;
            ASSERT_TRUE(device.OpenForControl(&rig.project));
            device.BeginSession();
            device.JogPlusX(JogStep::Normal);
            device.JogPlusY(JogStep::Fast);
            const size_t before = rig.machine.bytes.size();
            device.JogMinusX(JogStep::Normal);
            EXPECT_GT(rig.machine.bytes.size(), before) << "a jog leaves at once";
            device.MovePointerTo({1000, 2000});
            device.EndSession(SessionEnd::ReturnToOrigin);
        });
}

TEST(HpglBytes, TheCalibrationCross)
{
    // Two strokes of 400 steps that cross at the head's place, 3000,4000, and a raised move back
    // there. eastsign draws around 3500,4500 instead, but still returns to 3000,4000.
    const std::string cross = "U2800,4000;D3200,4000;U3000,3800;D3000,4200;U3000,4000;";
    ExpectEach(
        {
            {L"quorvanta", 0, "CHECK;"},
            {L"eastsign", 0, "PU3300,4500;PD3700,4500;PU3500,4300;PD3500,4700;PU3000,4000;"},
            {L"helo", 0, "U2800,4000 D3200,4000 U3000,3800 D3000,4200 U3000,4000 U0,0;!PG;" + dmpl},
            {L"knk", 5, cross + "U0,0; !PG;ZG;PN1;PA;SLF;US17;VS17;SLN;"},
            {L"tenneth", 0, cross},
        },
        [](CutterRig& rig) {
            rig.settings().SetStepsPerInch(1016);
            ASSERT_TRUE(rig.device->OpenForControl(&rig.project));
            rig.device->BeginSession();
            rig.device->MoveHeadTo({3000, 4000});
            // Drops the opening and the first move, so the rows hold just what the cross sends.
            // helo and knk end the session to draw and start another, which is why an opening
            // follows their cross.
            rig.machine.Forget();
            EXPECT_TRUE(rig.device->DrawCalibrationCross());
            if (const auto& times = rig.machine.times; rig.cutter.brand.key == L"helo") {
                // The way from 3000,4000 to the origin is 5000 steps, or 125 mm at 40 steps per
                // mm. At 97 mm/s that takes 1288 ms, and two seconds more make 3288.
                EXPECT_EQ(times.back() - times[times.size() - 2], 10u + 3288u) << "125 mm at 97 mm/s, and two seconds";
            }
        });
}

} // namespace

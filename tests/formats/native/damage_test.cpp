// What a crash, and what damaged files do.
#include "formats/native/damage.h"

#include <chrono>
#include <sys/wait.h>

TEST_F(Documents, AreWholeWhenTheProgramIsKilled)
{
    std::minstd_rand random(1);
    for (int i = 0; i < 3000; ++i)
        Add(root, MakeCircle(i % 50, i / 50, 1));
    const auto start = std::chrono::steady_clock::now();
    ASSERT_TRUE(Save());
    const std::chrono::microseconds needed =
        std::chrono::duration_cast<std::chrono::microseconds>(std::chrono::steady_clock::now() - start);
    for (int time = 0; time < Times(5); ++time) {
        const auto old_size = root.Children().size();
        Add(root, MakeCircle(1, 1, 1));
        const pid_t child = fork();
        if (child == 0) {
            Save();
            _exit(0);
        }
        usleep(static_cast<useconds_t>(random() % needed.count()));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);

        Opened opened(file);
        ASSERT_TRUE(opened.succeeded);
        const auto size = opened.Root().Children().size();
        EXPECT_TRUE(size == old_size || size == old_size + 1) << size;
        EXPECT_EQ(opened.Object(2999)->CountPoints(false), 13);
        root.RemoveChild(root.GetChild(static_cast<int>(size))); // what isn't saved is lost
    }
}

TEST_F(Documents, AreReadWhateverIsInThem)
{
    RegisterMediaImporters();
    FillPage(page);
    ASSERT_TRUE(Save());
    Damage damage(*file.ReadAll());
    int opened_ones = 0;
    for (int time = 0; time < Times(60); ++time) {
        ASSERT_TRUE(file.WriteAll(damage.Next(), true));
        Opened opened(file);
        opened_ones += opened.succeeded;
        if (time % 4 == 0)
            CVX_VornVtelV5().Save(file, opened.project, PreviewFirstPage);
    }
    EXPECT_GT(opened_ones, Times(60) / 4);
}

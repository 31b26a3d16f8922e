// Every test program runs twice: with the language "C", and with a German number format when TEST_LANGUAGE names it.
// Settings and folders of the user are those of a home folder that vanishes with the program.
#include "foundation/hook.h"
#include "platform/system/threads.h"
#include "testing/temporary_home.h"

#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <gtest/gtest.h>
#include <unistd.h>

int main(int count, char** arguments)
{
    const char* language = std::getenv("TEST_LANGUAGE");
    if (language && !std::setlocale(LC_ALL, language)) {
        std::fprintf(stderr, "The language %s is not installed.\n", language);
        return 1;
    }
    const TemporaryHome home;
    for (const char* name : {"LANGUAGE", "LC_ALL", "LC_MESSAGES", "LANG"})
        unsetenv(name);
    OnEmptyHook = [](const char* name) { ADD_FAILURE() << "Nobody has filled the hook " << name; };
    testing::InitGoogleTest(&count, arguments);
    const int result = RUN_ALL_TESTS();
    for (int tries = 0; tries < 10'000 && AreThreadsRunning(); ++tries) // drawings for windows that have gone
        usleep(1000);
    return result;
}

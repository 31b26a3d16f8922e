// Every test program runs twice: with the language "C", and with a German number format when LANGUAGE_OF_TEST names it.
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <gtest/gtest.h>

int main(int count, char** arguments)
{
    const char* language = std::getenv("TEST_LANGUAGE");
    if (language && !std::setlocale(LC_ALL, language)) {
        std::fprintf(stderr, "The language %s is not installed.\n", language);
        return 1;
    }
    testing::InitGoogleTest(&count, arguments);
    return RUN_ALL_TESTS();
}

/*
 * Joins letters and the accents behind them through GLib's normalization, and returns the text
 * unchanged when GLib can't read its UTF-8.
 */
#include "platform/system/letters.h"

#include "platform/system/text.h"

#include <glib.h>

std::wstring ComposeLetters(std::wstring_view text)
{
    const std::string bytes = ToUtf8(text);
    char* composed = g_utf8_normalize(bytes.data(), static_cast<gssize>(bytes.size()), G_NORMALIZE_DEFAULT_COMPOSE);
    const std::wstring result = composed ? FromUtf8(composed) : std::wstring(text);
    g_free(composed);
    return result;
}

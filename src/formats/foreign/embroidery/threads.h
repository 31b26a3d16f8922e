// The threads that embroidery files name by number. Colors have red in the lowest byte; unknown numbers are black.
#pragma once

#include <cstdint>
#include <string>

namespace embroidery {

uint32_t GetJefThread(uint32_t number);
uint32_t GetSewThread(uint32_t number);
uint32_t GetHusThread(uint32_t number);
uint32_t GetPecThread(uint32_t number);

uint32_t FromRedFirst(uint32_t color);              // as "#RRGGBB" has it
std::string DescrambleVipColors(std::string bytes); // those of 100 colors at most

} // namespace embroidery

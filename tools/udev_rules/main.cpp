// Prints the udev rules that let whoever sits at the computer reach every USB id that a machine is looked for under.
#include "devices/connections/brand_searches.h"

#include <cstdio>
#include <set>

int main()
{
    std::set<std::pair<uint16_t, uint16_t>> ids;
    for (int brand = 0; brand <= static_cast<int>(SearchBrand::Last); brand++) {
        for (const Probe& probe : GetBrandSearch(static_cast<SearchBrand>(brand)).probes) {
            if (probe.vendor != 0)
                ids.emplace(probe.vendor, probe.product);
        }
    }
    std::puts("# Cutting plotters, and the serial and printer adapters that they are connected with\n"
              "SUBSYSTEM!=\"usb|usbmisc|tty\", GOTO=\"orvelle_end\"");
    for (const auto& [vendor, product] : ids) {
        if (product == 0)
            std::printf("ATTRS{idVendor}==\"%04x\", TAG+=\"uaccess\"\n", vendor);
        else if (!ids.contains({vendor, 0}))
            std::printf("ATTRS{idVendor}==\"%04x\", ATTRS{idProduct}==\"%04x\", TAG+=\"uaccess\"\n", vendor, product);
    }
    std::puts("LABEL=\"orvelle_end\"");
}

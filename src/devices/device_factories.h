// Which driver, and which search for its machine, each brand and model gets.
#pragma once

void RegisterDeviceFactories(); // after it, CVX_VornCutter::CreateDevice works

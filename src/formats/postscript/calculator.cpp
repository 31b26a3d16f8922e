#include "formats/postscript/calculator.h"

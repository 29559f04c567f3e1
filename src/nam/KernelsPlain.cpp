#define NAME "plain"
#define VERSION plainVersion
#define LANES 4
#define SUMS 12
#include "nam/KernelCode.h"

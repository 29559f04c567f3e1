#define NAME "plain"
#define VERSION plainVersion
#define LANES 4
#define SUMS 8
#define OUTPUTS 4
#define SHORT_OUTPUTS 8
#include "nam/KernelCode.h"

#define NAME "AVX2"
#define VERSION avx2Version
#define LANES 8
#define SUMS 12
#define OUTPUTS 4
#define SHORT_OUTPUTS 8
#include "nam/KernelCode.h"

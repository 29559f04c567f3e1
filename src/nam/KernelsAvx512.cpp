#define NAME "AVX-512"
#define VERSION avx512Version
#define LANES 16
#define SUMS 16
#define OUTPUTS 8
#define SHORT_OUTPUTS 16
#include "nam/KernelCode.h"

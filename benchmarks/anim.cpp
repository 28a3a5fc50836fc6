#include "anim/pose.h"
#include "hot_path.h"
#include "platform/files.h"

using namespace Animation;

#include "view/cameras/Camera.h"

IntTweakVariable drawDistance{"track/draw_dist", 100, 0, 100};

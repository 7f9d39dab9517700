#include "render/BikeSettings.h"

BikeViewSettings bikeView;
RiderViewSettings riderView;
WindscreenSettings windscreenView;
VisorSettings visorView;
CockpitViewSettings cockpitView;
LiverySettings liveryView;

ShineSettings shineView[3] = {{{"display/shine/sunny/bike", 0.245f, 0, 1},
                               {"display/shine/sunny/wheel", 0.245f, 0, 1},
                               {"display/shine/sunny/rider", 0.245f, 0, 1}},
                              {{"display/shine/cloudy/bike", 0.245f, 0, 1},
                               {"display/shine/cloudy/wheel", 0.245f, 0, 1},
                               {"display/shine/cloudy/rider", 0.245f, 0, 1}},
                              {{"display/shine/rainy/bike", 0.245f, 0, 1},
                               {"display/shine/rainy/wheel", 0.245f, 0, 1},
                               {"display/shine/rainy/rider", 0.245f, 0, 1}}};

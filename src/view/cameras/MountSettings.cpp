#include "view/cameras/MountSettings.h"

BikeFeelSettings bikeFeelSettings;
MountSettings mountSettings[6] = {
    {"bike/cameras/tweakWheel1",
     {0, 0.2f, 1.07f, 3.14159f, 0.085f, 1.3f, -0.8f, 0.2f, 0.5f, 0, 0.95f, 0.9f, 0.2f, 0.2f}},
    {"bike/cameras/tweakWheel2",
     {0, 0, -1.01f, 0, 0, 0.8f, -0.8f, 0.08f, 0.7f, 0.15f, 0.95f, 0.9f, 0.15f, 0.5f}},
    {"bike/cameras/tweakWheel3",
     {1, 0.12f, -0.9f, 0, 0, 1.3f, -2, -0.6f, 0.2f, 0, 0.97f, 0.9f, 0.15f, 0.55f}},
    {"bike/cameras/tweakWheel4",
     {0, -0.04f, 0.95f, 3.14159f, -0.84f, 1.44f, -1.57f, 0.008f, 0, 0, 0.66f, 0.99f, 0.36f, 0.82f}},
    {"bike/cameras/tweakWheel5",
     {0, 0.21f, -1, 0, -0.267f, 1.2f, -1.5f, 0.08f, 0, 0, 0.95f, 0.9f, 0.15f, 0.5f}},
    {"bike/cameras/tweakWheel6", {0, 0.5f, 0.9f, 3.14f, 0.2f, 1, 2, 0, 0.2f, 0, 0.95f, 0.985f, 0.15f, 0.5f}},
};

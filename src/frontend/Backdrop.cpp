#include "frontend/Backdrop.h"

#include "core/Heap.h"
#include "frontend/BikeViewer.h"
#include "frontend/MenuWithRider.h"
#include "render/VideoPlayer.h"
#include "ui/Look.h"

#include <algorithm>
#include <cmath>
#include <memory>

using namespace look;

class Backdrop
{
public:
    void Update()
    {
        DecodeVideoFrame();
        constexpr float step = 1.0f / 15;
        const auto* const stage = dynamic_cast<const RiderStage*>(CurrentScreen(PageLayer));
        const bool isSeen = stage && Show(stage->StagedRider());
        light = std::clamp(light + (isSeen ? step : -step), 0.0f, 1.0f);
        if (light == 0)
            return;
        turn += 0.006f;
        viewer->Update();
    }

    void Draw()
    {
        DrawBackdrop();
        if (light == 0)
            return;
        const Box2 stage{{0.45f, topBarBottom - 0.025f}, {ScreenRight(), contentBottom}};
        const float middle = (stage.min.x + stage.max.x) / 2;
        DrawGlow({middle, 0.40f}, {0.36f, 0.34f}, Faded({70, 96, 150, 110}, light));
        DrawGlow({middle, stage.max.y - 0.097f}, {0.30f, 0.040f}, Faded({200, 214, 240, 90}, light));
        constexpr float front = 2.2f, zoom = 0.1f;
        viewer->Draw(stage, front + 0.45f * std::sin(turn), zoom, light); // never from behind
    }

private:
    /// False when nobody is there.
    bool Show(const RiderChoice& choice)
    {
        if (!choice.rider)
            return false;
        if (!viewer)
        {
            viewer = std::make_unique<BikeViewer>();
            viewer->StartAtRandomFrame();
        }
        viewer->Show(choice);
        return true;
    }

    std::unique_ptr<BikeViewer> viewer;
    float turn = 0;  ///< radians
    float light = 0; ///< on the rider, 0 to 1
};
static Backdrop* backdrop = nullptr;

void OpenBackgroundVideo()
{
    OpenVideo("video|background.vid", true);
}

void LoadBackdrop()
{
    InitVideoPlayer();
    OpenBackgroundVideo();
    backdrop = NewInScope<Backdrop>();
    skin = Skin::Neutral;
}

void UpdateBackdrop()
{
    backdrop->Update();
}

void DrawMenuBackdrop()
{
    SetUiProjection();
    backdrop->Draw();
}

#pragma once
// The graphics engine: everything between "draw this bike" and the graphics card (platform/Graphics.h).
//
//     Device.h           frames, the screen's mode, losing the device and getting it back
//     Texture.h          textures and the targets that are drawn into
//     Buffers.h          vertices and indices on the card, and draws from them
//     Batch.h            many small quads, triangles and lines in few draws: menus, texts, sparks
//     RenderState.h      the render-state word that goes with every draw; fog, stencil, the sun
//     TextureStages.h    up to four textures in one draw and how they combine
//     Shaders.h          which shader programs serve a draw, and the numbers they read
//     Transforms.h       world, camera and projection
//     Mesh.h             models: their files, their drawing, their bones
//     DetailLevels.h     how finely each bike, rider and shadow is drawn
//     LightSetup.h       the light of the place where a bike stands, and what its paint mirrors
//     PostEffects.h      the end of a frame: tints, motion blur, haze, bloom, film grain
//     PictureCheats.h    cheats that redraw the picture
//     VideoPlayer.h      full-screen videos
//     Image.h, Filters.h pictures in main memory, and copies of them in other sizes and formats
//     TextureFiles.h     what becomes of a texture file on this machine
//     VisibilityTests.h  how much of something could be seen
//     Capabilities.h     what the card can do, and what that means for the settings
//     DisplaySettings.h  every "dx/", "vmode/", "display/texture/" and "lod/" setting; others are in
//                        SceneSettings.h and BikeSettings.h
//
// A frame, as BeginRenderFrame() in Device.cpp makes it:
//
//     1. The previous frame is shown, now that the card has had time to draw it.
//     2. All state is reset, and the scene's own target bound and cleared.
//     3. The running mode draws (CurrentDraw): a menu its page, a race its views, one after the other. DrawView() in
//        view/View.cpp has the order of what a view shows.
//     4. RenderPostEffects() brings the scene to the back buffer. Code that draws over the finished picture, as a
//        race does with drops on the lens and its display, calls it earlier, which does it for this frame.
//
// A draw: set the transforms, bind textures together with a render-state word and a shader code, draw, and
// draw again while NextPass() says so.
//
//     SetWorldMatrix(place, 1);
//     SetStreams(mesh.vertices, stride, mesh.indices);
//     BindDrawTextures(textures, stageBytes, word, code);
//     do
//         DrawTriangles(firstIndex, triangles);
//     while (NextPass());
//
// Rules of the house:
// - Vertex colour 128 is neutral where there is a texture: both are multiplied and doubled.
// - Looking along +z with y up, +x is on the left. Depth runs from 0 at the near plane to 1.
// - The corners of a face go round clockwise for whoever sees it.
// - The batch keeps what it was given until a flush: flush before you change a state that it depends on.
// - What is made during a load is made with NewInScope() and goes with its level.
// - The "dx/" switches choose how a picture is made, never what it shows.

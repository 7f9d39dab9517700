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
//     DisplaySettings.h  every "dx/", "vmode/", "display/texture/" and "lod/" setting; others are in
//                        SceneSettings.h and BikeSettings.h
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

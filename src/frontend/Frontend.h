#pragma once
// What a player meets outside a race: the title cards now, the menus later.

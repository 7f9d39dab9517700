-- The lessons of the riding school, at most eight. The tutorial's name picks its rules.
--
-- position               place in the menu, from 1
-- weather                0 sunny, 1 cloudy, 2 rainy
-- time_limit             seconds
-- racing_line_distance   metres that the rider may stray from the racing line
-- offline_limit          how often that may happen
-- brake_box_limit        boxes in which the rider must stop
--
-- What a lesson is called, asks and advises is in assets/texts/, as KEY, KEY_task and KEY_advice.

tutorials = {}

local function lesson(position, key, tutorial)
    tutorial.position = position
    tutorial.tutorial_name = key
    tutorial.name = text[key]
    tutorial.desc = text[key .. "_task"]
    tutorial.notes = text[key .. "_advice"]
    tutorial.track_name = "lemans_2004"
    tutorial.rider_name = "harcastle"
    tutorial.difficulty = 1
    tutorial.attempts = 3
    tutorial.weather = 0
    tutorial.ghost_distance = 20
    tutorial.racing_line_distance = tutorial.racing_line_distance or 6
    tutorial.driving_aids = tutorial.driving_aids or { ghost = true, notes = true, racingline = true }
    tutorials[key] = tutorial
end

lesson(1, "throttle", { time_limit = 15 })
lesson(2, "braking", { time_limit = 60, brake_box_limit = 3 })
lesson(3, "cornering", { time_limit = 25, offline_limit = 1, racing_line_distance = 5 })
lesson(4, "hairpin", { time_limit = 25 })
lesson(5, "chicane", { time_limit = 20 })
lesson(6, "racingline", { time_limit = 75, racing_line_distance = 7 })
lesson(7, "powerslide", { time_limit = 25, offline_limit = 3 })
lesson(8, "singlelap", { time_limit = 135, driving_aids = { notes = true } })

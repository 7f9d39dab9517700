-- The lessons of the riding school, at most eight. The tutorial's name picks its rules.
--
-- position               place in the menu, from 1
-- weather                0 sunny, 1 cloudy, 2 rainy
-- time_limit             seconds
-- racing_line_distance   metres that the rider may stray from the racing line
-- offline_limit          how often that may happen
-- brake_box_limit        boxes in which the rider must stop

tutorials = {}

local function lesson(position, key, tutorial)
    tutorial.position = position
    tutorial.tutorial_name = key
    tutorial.track_name = "training_2004"
    tutorial.rider_name = "harcastle"
    tutorial.difficulty = 1
    tutorial.attempts = 3
    tutorial.weather = 0
    tutorial.ghost_distance = 20
    tutorial.racing_line_distance = tutorial.racing_line_distance or 4
    tutorial.driving_aids = tutorial.driving_aids or { ghost = true, notes = true, racingline = true }
    tutorials[key] = tutorial
end

lesson(1, "throttle", {
    name = "Throttle", time_limit = 60,
    desc = "Open the throttle smoothly out of a corner.",
    notes = "Roll it on as the bike comes upright. Too much too soon spins the rear wheel.",
})
lesson(2, "braking", {
    name = "Braking", time_limit = 90, brake_box_limit = 3,
    desc = "Stop inside each of the marked boxes.",
    notes = "Brake hard while the bike is upright, and ease off as it slows.",
})
lesson(3, "cornering", {
    name = "Cornering", time_limit = 60, offline_limit = 3,
    desc = "Follow the racing line through a long bend.",
    notes = "Enter wide, clip the inside, leave wide.",
})
lesson(4, "hairpin", {
    name = "Hairpin", time_limit = 60,
    desc = "Turn round a hairpin without leaving the line.",
    notes = "Slow down before you lean. A late apex gives a straight way out.",
})
lesson(5, "chicane", {
    name = "Chicane", time_limit = 60,
    desc = "Swing the bike from side to side through a chicane.",
    notes = "Give the first corner away to have speed after the last one.",
})
lesson(6, "racingline", {
    name = "Racing line", time_limit = 120, racing_line_distance = 3,
    desc = "Keep to the racing line for half a lap.",
    notes = "Look ahead to the next corner, not at the road below you.",
})
lesson(7, "powerslide", {
    name = "Powerslide", time_limit = 90, offline_limit = 5, racing_line_distance = 6,
    desc = "Let the rear wheel slide, and reach the end upright.",
    notes = "Lean, then open the throttle. Steer where you want to go.",
})
lesson(8, "singlelap", {
    name = "Single lap", time_limit = 150,
    desc = "Put it all together for one lap against the clock.",
    notes = "Smooth is fast.",
    driving_aids = { notes = true },
})

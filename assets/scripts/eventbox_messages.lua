-- What the message boxes along a lesson's road say. A box names its message; at most 25.

event_box_messages = {
    brake_now = { name = "brake_now", desc = "Brake now!" },
    turn_in = { name = "turn_in", desc = "Turn in, and look at the inside of the corner." },
    throttle_on = { name = "throttle_on", desc = "Roll the throttle on." },
    hold_line = { name = "hold_line", desc = "Hold your line." },
    stop_here = { name = "stop_here", desc = "Stop inside this box." },
    lean_over = { name = "lean_over", desc = "Lean over, then open the throttle to slide." },
}

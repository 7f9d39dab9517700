-- What the message boxes along a lesson's road say. A box names its message; at most 25.

event_box_messages = {
    brake_now = { name = "brake_now", desc = text.brake_now },
    turn_in = { name = "turn_in", desc = text.turn_in },
    throttle_on = { name = "throttle_on", desc = text.throttle_on },
    hold_line = { name = "hold_line", desc = text.hold_line },
    stop_here = { name = "stop_here", desc = text.stop_here },
    lean_over = { name = "lean_over", desc = text.lean_over },
}

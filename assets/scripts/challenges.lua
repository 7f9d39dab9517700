-- The challenges by their numbers, from 0. The files of each are in the folder that it names.

challenges = {
    {
        name = text.first_corner,
        description = text.first_corner_task,
        filename = "first_corner",
        difficulty = 1,
    },
}

# module(NAME BELOW...): the sources of src/NAME as object files; BELOW names the folders it stands on.
# NAME_closure lists the folder with everything under it, which is what a program must link.
# The module "common" is in tools/: writers of data formats, for tools, tests and benchmarks. It is an archive, so that
# a program needs only the folders that its writers use.
function(module name)
    set(house src)
    set(kind OBJECT)
    if(name STREQUAL common)
        set(house tools)
        set(kind STATIC)
    endif()
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${house}/${name}/*.cpp)
    set(closure)
    foreach(below ${ARGN})
        list(APPEND closure ${${below}_closure})
    endforeach()
    if(sources)
        add_library(${name} ${kind} ${sources})
        target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/src ${CMAKE_SOURCE_DIR}/${house})
        target_link_libraries(${name} PUBLIC PkgConfig::LIBRARIES Threads::Threads)
        if(name MATCHES "^(common|platform|core|files|render|physics)$") # the tools below leave out what isn't called
            target_compile_options(${name} PRIVATE -ffunction-sections -fdata-sections)
        endif()
        if(name MATCHES "^(physics|race)$") # nearly all of a tick is spent there
            target_compile_options(${name} PRIVATE $<$<CONFIG:RelWithDebInfo>:-O3>)
        endif()
        if(name STREQUAL common)
            target_link_libraries(${name} PUBLIC PkgConfig::TOOL_LIBRARIES)
        else()
            add_library(${name}_archive STATIC EXCLUDE_FROM_ALL $<TARGET_OBJECTS:${name}>)
            target_link_libraries(${name}_archive PUBLIC PkgConfig::LIBRARIES Threads::Threads)
        endif()
        list(APPEND closure ${name})
    endif()
    list(REMOVE_DUPLICATES closure)
    set(${name}_closure ${closure} PARENT_SCOPE)
endfunction()

# program(NAME MAIN TOP): an executable of one entry file, the folder TOP and everything below it. When a folder has the
# same name, its target is NAME_program.
function(program name main top)
    set(target ${name})
    if(TARGET ${name})
        set(target ${name}_program)
    endif()
    add_executable(${target} ${main})
    target_include_directories(${target} PRIVATE ${CMAKE_SOURCE_DIR}/src)
    target_link_libraries(${target} PRIVATE ${${top}_closure})
    set_target_properties(${target} PROPERTIES
        OUTPUT_NAME ${name} RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/game)
endfunction()

# Reads "// Links: FOLDER..." from the first line of a source: the folders of src/ that the program needs.
function(linked_folders source out)
    file(STRINGS ${source} first LIMIT_COUNT 1)
    set(closure)
    if(first MATCHES "^// Links: (.*)$")
        string(REPLACE " " ";" tops "${CMAKE_MATCH_1}")
        foreach(top ${tops})
            list(APPEND closure ${${top}_closure})
        endforeach()
        list(REMOVE_DUPLICATES closure)
    endif()
    set(${out} ${closure} PARENT_SCOPE)
endfunction()

# tools/NAME/main.cpp becomes the program NAME, which the data workshop runs. What it makes depends on ${CODE_OF}/NAME:
# the program without the files and functions that it doesn't call and without its debug data. So a change to the game
# remakes only the data that may come out differently. Tools that start the game link all of it, with every setting.
set(CODE_OF ${CMAKE_BINARY_DIR}/tools/code)
function(tools)
    file(GLOB mains CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tools/*/main.cpp)
    foreach(main ${mains})
        get_filename_component(folder ${main} DIRECTORY)
        get_filename_component(name ${folder} NAME)
        file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp)
        linked_folders(${main} closure)
        if(NOT view IN_LIST closure)
            list(REVERSE closure) # callers come first
            list(TRANSFORM closure APPEND _archive)
            list(TRANSFORM closure REPLACE "common_archive" "common")
        endif()
        add_executable(${name} ${sources})
        target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR}/src ${CMAKE_SOURCE_DIR}/tools)
        target_link_libraries(${name} PRIVATE ${closure} PkgConfig::TOOL_LIBRARIES meshoptimizer::meshoptimizer)
        # A build ID would depend on the debug data, and change with every line of a header.
        target_link_options(${name} PRIVATE -Wl,--gc-sections -Wl,--build-id=none)
        set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tools)
        add_custom_command(OUTPUT ${CODE_OF}/${name}
            COMMAND ${CMAKE_COMMAND} -E make_directory ${CODE_OF}
            COMMAND ${CMAKE_STRIP} -o ${CODE_OF}/${name}.new $<TARGET_FILE:${name}>
            COMMAND ${CMAKE_COMMAND} -E copy_if_different ${CODE_OF}/${name}.new ${CODE_OF}/${name}
            DEPENDS ${name}
            COMMENT ""
            VERBATIM)
        add_custom_target(code_${name} DEPENDS ${CODE_OF}/${name})
    endforeach()
endfunction()

# tests/FOLDER/*.cpp tests src/FOLDER; tests/readers feeds damaged files to every reader of outside bytes.
function(tests)
    set(with_data ${CMAKE_BINARY_DIR})
    if(SANITIZE)
        get_filename_component(with_data ${CMAKE_BINARY_DIR} DIRECTORY) # the build that contains this one
    endif()
    add_library(test_main OBJECT ${CMAKE_SOURCE_DIR}/tests/Main.cpp)
    target_compile_definitions(test_main PRIVATE BUILD_DIR="${with_data}")
    target_link_libraries(test_main PUBLIC GTest::gtest)

    file(GLOB folders CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/*)
    foreach(folder ${folders})
        get_filename_component(name ${folder} NAME)
        file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp)
        if(NOT sources)
            continue()
        endif()
        set(top ${name})
        if(NOT DEFINED ${top}_closure)
            set(top app)
        endif()
        set(closure ${${top}_closure})
        if(files IN_LIST closure)
            list(APPEND closure common)
        endif()
        add_executable(test_${name} ${sources})
        target_include_directories(test_${name} PRIVATE ${CMAKE_SOURCE_DIR}/src ${CMAKE_SOURCE_DIR}/tests)
        target_link_libraries(test_${name} PRIVATE ${closure} test_main)
        # Any use of std::string may bring along a file of "common" that needs more folders than the test links.
        target_link_options(test_${name} PRIVATE -Wl,--gc-sections)
        set_target_properties(test_${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
        add_test(NAME ${name} COMMAND test_${name} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    endforeach()

    # These run once more, from the sanitized build that test.sh makes inside this one: what reads outside bytes, and
    # what must withstand any settings and riders.
    foreach(words "readers" "net;--gtest_filter=-RealRaces.*" "physics;--gtest_filter=BikeState.*")
        list(POP_FRONT words name)
        if(NOT TARGET test_${name})
            continue()
        endif()
        add_dependencies(sanitized test_${name})
        if(NOT SANITIZE)
            add_test(NAME ${name}_sanitized COMMAND ${CMAKE_BINARY_DIR}/sanitized/tests/test_${name} ${words}
                WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
            set_tests_properties(${name}_sanitized PROPERTIES ENVIRONMENT ASAN_OPTIONS=detect_leaks=0)
        endif()
    endforeach()
endfunction()

# bench/NAME.cpp becomes build/bench/NAME.
function(benchmarks)
    file(GLOB mains CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/bench/*.cpp)
    foreach(main ${mains})
        get_filename_component(name ${main} NAME_WE)
        linked_folders(${main} closure)
        if(files IN_LIST closure)
            list(APPEND closure common)
        endif()
        add_executable(bench_${name} ${main})
        target_include_directories(bench_${name} PRIVATE ${CMAKE_SOURCE_DIR}/src)
        target_link_libraries(bench_${name} PRIVATE ${closure} benchmark::benchmark)
        target_link_options(bench_${name} PRIVATE -Wl,--gc-sections) # as for tests
        set_target_properties(bench_${name} PROPERTIES
            OUTPUT_NAME ${name} RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bench)
    endforeach()
endfunction()

find_package(GTest REQUIRED)
find_library(XTEST Xtst REQUIRED)

# There is one test program for each folder in tests/, and one benchmark program for each folder in bench/. Tests of the
# core are linked without the editor; those that need it are in tests/editor/. To test the folders below, which are in
# neither of the two libraries, their objects are linked into the test program.
set(OBJECTS_OF_plugin $<TARGET_OBJECTS:tool_objects> $<TARGET_OBJECTS:hostkit>)
set(OBJECTS_OF_host ${OBJECTS_OF_plugin})
set(OBJECTS_OF_vant $<TARGET_OBJECTS:vant_objects>)
set(OBJECTS_OF_walk ${OBJECTS_OF_vant})
enable_testing()
add_test(NAME headers COMMAND ${CMAKE_SOURCE_DIR}/tests/check_headers ${CMAKE_CXX_COMPILER_LAUNCHER} ${CMAKE_CXX_COMPILER})
add_test(NAME layers COMMAND ${Python3_EXECUTABLE} ${CMAKE_SOURCE_DIR}/tests/check_layers)
add_test(NAME types COMMAND ${Python3_EXECUTABLE} ${CMAKE_SOURCE_DIR}/tests/check_types)
add_test(NAME dialogs COMMAND ${Python3_EXECUTABLE} -B ${CMAKE_SOURCE_DIR}/tests/check_dialogs)

# Each layer is linked only with the layers below it, so a call of a higher layer is reported as an undefined reference.
set(below)
foreach(layer platform system picture geometry scene render draw sceneapi)
    execute_process(COMMAND ${Python3_EXECUTABLE} -B tests/layers.py ${layer} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}
        OUTPUT_VARIABLE folders COMMAND_ERROR_IS_FATAL ANY)
    add_library(${layer}_open SHARED $<FILTER:$<TARGET_OBJECTS:core_objects>,INCLUDE,/\(${folders}\)/>)
    set_target_properties(${layer}_open PROPERTIES LINKER_LANGUAGE CXX)
    target_link_libraries(${layer}_open PUBLIC ${below} ${CORE_LIBRARIES})
    target_link_options(${layer}_open PRIVATE -Wl,--no-undefined)
    list(APPEND below ${layer}_open)
    list(APPEND LAYER_LIBRARIES $<TARGET_FILE:${layer}_open>)
endforeach()
add_test(NAME declared COMMAND ${Python3_EXECUTABLE} ${CMAKE_SOURCE_DIR}/tests/check_declared $<TARGET_FILE:core_open>
    $<TARGET_FILE:lumacast_core> ${LAYER_LIBRARIES})

# Tests are compiled often and run briefly, so the test framework is precompiled, nothing is optimised, and the
# sanitizers check only the core. The sanitized build compiles the tests with the same options as the release build, and
# therefore finds them in the compiler cache.
file(WRITE ${CMAKE_BINARY_DIR}/precompiled.cpp.new "")
file(COPY_FILE ${CMAKE_BINARY_DIR}/precompiled.cpp.new ${CMAKE_BINARY_DIR}/precompiled.cpp ONLY_IF_DIFFERENT)
add_library(test_precompiled OBJECT ${CMAKE_BINARY_DIR}/precompiled.cpp)
target_link_libraries(test_precompiled PRIVATE GTest::gtest)
target_compile_options(test_precompiled PRIVATE -O0 -fpch-preprocess -fno-sanitize=all)
set_target_properties(test_precompiled PROPERTIES POSITION_INDEPENDENT_CODE OFF AS_SHIPPED ON)
target_precompile_headers(test_precompiled PRIVATE <gtest/gtest.h> <fstream> <string> <vector>)
# The precompiled header differs in every build, so the compiler cache compares this line instead. Its last word tells
# whether the header is sanitized.
file(WRITE ${CMAKE_BINARY_DIR}/CMakeFiles/test_precompiled.dir/cmake_pch.hxx.gch.sum
    "${CMAKE_CXX_COMPILER_VERSION} ${GTest_VERSION} OFF")

function(compile_as_test target)
    target_link_libraries(${target} PRIVATE GTest::gtest) # as the precompiled header, or it isn't used
    target_compile_options(${target} PRIVATE -O0 -fpch-preprocess -fno-sanitize=all)
    target_precompile_headers(${target} REUSE_FROM test_precompiled)
    set_target_properties(${target} PROPERTIES POSITION_INDEPENDENT_CODE OFF AS_SHIPPED ON)
endfunction()

file(GLOB SHARED_SAMPLES CONFIGURE_DEPENDS tests/*/sample_*.cpp)
list(FILTER SHARED_SAMPLES EXCLUDE REGEX "_test.cpp")
add_library(test_samples STATIC ${SHARED_SAMPLES})
compile_as_test(test_samples)
add_library(test_folders OBJECT tests/own_folders.cpp)
compile_as_test(test_folders)
# Each test of a dialog describes all its items and searches their texts, so this is optimised.
add_library(test_transcript OBJECT tests/accepted.cpp tests/transcript.cpp)
target_link_libraries(test_transcript PRIVATE GTest::gtest)
target_compile_options(test_transcript PRIVATE -O1 -fno-sanitize=all)
set_target_properties(test_transcript PROPERTIES POSITION_INDEPENDENT_CODE OFF AS_SHIPPED ON)
add_library(test_editor_user OBJECT tests/editor_user.cpp tests/fresh_start.cpp)
compile_as_test(test_editor_user)

file(GLOB TEST_AREAS CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}/tests tests/* tests/editor/*)
foreach(area ${TEST_AREAS})
    file(GLOB sources CONFIGURE_DEPENDS tests/${area}/*.cpp)
    if(sources)
        list(REMOVE_ITEM sources ${SHARED_SAMPLES})
        string(REPLACE / _ name ${area})
        add_executable(test_${name} ${sources} ${OBJECTS_OF_${name}})
        set(library sceneapi_open)
        if(area STREQUAL geometry) # needs no scene
            set(library geometry_open)
        endif()
        if(area MATCHES "^editor/" OR OBJECTS_OF_${name})
            set(library core_open)
            add_dependencies(test_${name} resources vnPicture vnPng vnForeign vnDgt)
            target_include_directories(test_${name} PRIVATE ${DIALOG_HEADERS})
        endif()
        if(area MATCHES "^editor/")
            target_link_libraries(test_${name} PRIVATE test_editor_user test_transcript)
        endif()
        target_link_libraries(test_${name} PRIVATE test_samples test_folders ${library} GTest::gtest_main)
        compile_as_test(test_${name})
        if(NOT area MATCHES "^(walk|sceneapi)$") # these two are added below
            add_test(NAME ${name} COMMAND test_${name} --gtest_brief=1 WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
            set_tests_properties(${name} PROPERTIES TIMEOUT 7200) # for sanitized tests on a busy machine
        endif()
        list(APPEND TEST_PROGRAMS $<TARGET_FILE:test_${name}>)
    endif()
endforeach()
target_link_libraries(test_walk PRIVATE test_transcript)
add_dependencies(test_panel sample_scene lumahost)
target_link_libraries(test_panel PRIVATE viewkit ${XTEST})
target_link_libraries(test_gl PRIVATE ${XTEST} ${X11_Xext_LIB} ${X11_X11_LIB})
add_test(NAME stand_ins COMMAND ${Python3_EXECUTABLE} ${CMAKE_SOURCE_DIR}/tests/check_stand_ins
    $<TARGET_FILE:core_open> ${TEST_PROGRAMS})
add_test(NAME installed COMMAND tests/check_installed ${CMAKE_BINARY_DIR} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
add_dependencies(test_mrTrans flat_tracer)
foreach(name host mrTrans panel plugin render)
    target_sources(test_${name} PRIVATE tests/accepted.cpp)
endforeach()
add_dependencies(test_editor_render flat_tracer flatPreview)
add_library(strips MODULE tests/editor/paint/effects/strips.cpp)
target_compile_options(strips PRIVATE -O1 -w -fno-sanitize=all)
set_target_properties(strips PROPERTIES PREFIX "" OUTPUT_NAME Chrome
    LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/3D/painterly_tests/PainterlyEffectsVolume1)
add_dependencies(test_editor_paint mosaic strips)

# The walk through all commands starts thousands of processes. `./test` leaves it out by its label. The other tests of
# the same program are quick when they run in parallel.
set(walks walk)
if(NOT LUMACAST_SANITIZE) # the second scene would take too long
    list(APPEND walks walk_tied)
endif()
foreach(name ${walks})
    add_test(NAME ${name} COMMAND test_walk --gtest_brief=1 "--gtest_filter=Walk.FindsNoBrokenPromise*"
        WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    set_tests_properties(${name} PROPERTIES LABELS long COST 1000 TIMEOUT 36000) # each trial has a limit of its own
endforeach()
if(TEST walk_tied)
    set_tests_properties(walk_tied PROPERTIES ENVIRONMENT WALK_SCENE=tied)
endif()
# These programs take longest, so they are split into parts that run in parallel.
foreach(part walk:6 sceneapi:4)
    string(REPLACE ":" ";" part ${part})
    list(POP_FRONT part program shards)
    math(EXPR last "${shards} - 1")
    foreach(shard RANGE ${last})
        add_test(NAME ${program}_part${shard} COMMAND test_${program} --gtest_brief=1 "--gtest_filter=-Walk.FindsNoBrokenPromise*:*Views.*:*Commands.*"
            WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
        set_tests_properties(${program}_part${shard} PROPERTIES COST 500 TIMEOUT 7200
            ENVIRONMENT "GTEST_TOTAL_SHARDS=${shards};GTEST_SHARD_INDEX=${shard}")
    endforeach()
endforeach()
# What other tests of the program have changed would be on the screen. Sanitized programs round some numbers otherwise.
if(NOT LUMACAST_SANITIZE)
    add_test(NAME views COMMAND test_walk --gtest_brief=1 "--gtest_filter=*Views.*" WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    add_test(NAME commands COMMAND test_walk --gtest_brief=1 "--gtest_filter=*Commands.*" WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    set_tests_properties(commands PROPERTIES COST 500)
endif()
add_dependencies(test_picture vnPicture vnPng vnForeign vnDgt)
add_dependencies(test_opensyst custom_effects)
add_executable(failing_driver tests/editor/devices/drivers/failing.cpp)
add_dependencies(test_editor_devices driver_mouse driver_recorded_motion failing_driver)
# These effects contain errors on purpose, which the sanitizers must not report.
add_library(faulty MODULE tests/opensyst/effects/faulty.cpp)
target_compile_options(faulty PRIVATE -O1 -w -fno-sanitize=all)
set_target_properties(faulty PROPERTIES PREFIX "")
add_executable(reshape tests/opensyst/effects/reshape.cpp)
target_link_libraries(reshape PRIVATE core_open)
add_dependencies(test_opensyst faulty reshape)
add_dependencies(test_editor_effects custom_effects faulty)
add_dependencies(test_editor_ui interface_pictures)
add_dependencies(test_editor_picture lumahost lumacast sample_scene)
add_dependencies(test_host lumahost lumacast bent_models carved_models custom_effects cut_lanterns fairground first_scene
    flat_tracer fountain gear_train lettering melting_drops potted_plant render_gallery ripples sailing_boat sample_scene
    shape_shifters skinned_limbs walking_figure wind_chimes workshop wrecking_ball)
add_dependencies(test_vant driver_recorded_motion sample_scene twist)
add_dependencies(test_walk bent_models carved_models custom_effects driver_mouse fairground lettering mosaic potted_plant
    ripples sailing_boat shape_shifters skinned_limbs twist walking_figure workshop wrecking_ball)
add_dependencies(test_sceneapi bent_models carved_models cut_lanterns fairground first_scene fountain gear_train lettering
    melting_drops potted_plant ripples sailing_boat sample_scene shape_shifters skinned_limbs vnPng walking_figure wind_chimes
    workshop wrecking_ball)

if(LUMACAST_SANITIZE)
    # The results that these tests expect depend on whether the core was built with its checks.
    set_source_files_properties(tests/system/check_test.cpp tests/database/elemdict_valid_test.cpp
        tests/editor/geometry/model_command_test.cpp tests/host/lacking_memory_test.cpp tests/render/lacking_memory_test.cpp
        tests/render/still_picture_test.cpp PROPERTIES COMPILE_DEFINITIONS LUMACAST_CHECKS)
    return() # sanitized benchmarks are meaningless, and client programs are built without sanitizers
endif()
add_test(NAME manual COMMAND ${Python3_EXECUTABLE} ${CMAKE_SOURCE_DIR}/tests/check_manual ${CMAKE_BINARY_DIR} ${CMAKE_CXX_COMPILER})
add_test(NAME authors COMMAND tests/check_authors ${CMAKE_BINARY_DIR} ${CMAKE_CXX_COMPILER}
    WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})

find_package(benchmark REQUIRED)
add_custom_target(benchmarks) # they aren't part of the default build
file(GLOB BENCH_AREAS CONFIGURE_DEPENDS bench/*)
foreach(area ${BENCH_AREAS})
    file(GLOB sources CONFIGURE_DEPENDS ${area}/*.cpp)
    if(sources)
        get_filename_component(name ${area} NAME)
        add_executable(bench_${name} EXCLUDE_FROM_ALL ${sources} ${OBJECTS_OF_${name}})
        add_dependencies(benchmarks bench_${name})
        target_include_directories(bench_${name} PRIVATE ${DIALOG_HEADERS})
        target_link_libraries(bench_${name} PRIVATE core_open benchmark::benchmark_main)
    endif()
endforeach()
add_dependencies(bench_host sample_scene)
add_dependencies(bench_sequence lumahost resources)
add_dependencies(bench_vant sample_scene resources)

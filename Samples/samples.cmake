# The sample tables, made through the engine as any table is.
add_executable(make_samples Samples/make_samples.cpp Samples/make_extract.cpp)
target_link_libraries(make_samples PRIVATE data)
add_dependencies(make_samples modules)
foreach(name population unemployment income)
    set(table ${CMAKE_BINARY_DIR}/samples/${name}.qvt)
    add_custom_command(OUTPUT ${table}
        COMMAND ${CMAKE_COMMAND} -E make_directory ${CMAKE_BINARY_DIR}/samples
        COMMAND make_samples ${table} ${CMAKE_SOURCE_DIR}/Samples/${name}.txt ${CMAKE_SOURCE_DIR}/Samples/${name}.csv
        DEPENDS make_samples Samples/${name}.txt Samples/${name}.csv Samples/states.txt)
    list(APPEND SAMPLE_TABLES ${table})
endforeach()

# The sample extract has a folder of its own, for its data tables, a job and the records as text.
set(strikes ${CMAKE_SOURCE_DIR}/Samples/strikes)
set(extract ${CMAKE_BINARY_DIR}/samples/strikes/strikes.qvx)
add_custom_command(OUTPUT ${extract}
    COMMAND ${CMAKE_COMMAND} -E make_directory ${CMAKE_BINARY_DIR}/samples/strikes
    COMMAND ${CMAKE_COMMAND} -E copy ${strikes}.qvu ${strikes}.csv ${CMAKE_BINARY_DIR}/samples/strikes
    COMMAND make_samples ${extract} ${strikes}.txt ${strikes}.csv
    DEPENDS make_samples ${strikes}.txt ${strikes}.csv ${strikes}.qvu)
add_custom_target(samples ALL DEPENDS ${SAMPLE_TABLES} ${extract})

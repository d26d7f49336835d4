# The sample tables, made through the engine as any table is.
add_executable(make_samples Samples/make_samples.cpp)
target_link_libraries(make_samples PRIVATE engine)
add_dependencies(make_samples modules)
foreach(name population unemployment income)
    set(table ${CMAKE_BINARY_DIR}/samples/${name}.qvt)
    add_custom_command(OUTPUT ${table}
        COMMAND ${CMAKE_COMMAND} -E make_directory ${CMAKE_BINARY_DIR}/samples
        COMMAND make_samples ${table} ${CMAKE_SOURCE_DIR}/Samples/${name}.txt ${CMAKE_SOURCE_DIR}/Samples/${name}.csv
        DEPENDS make_samples Samples/${name}.txt Samples/${name}.csv Samples/states.txt)
    list(APPEND SAMPLE_TABLES ${table})
endforeach()
add_custom_target(samples ALL DEPENDS ${SAMPLE_TABLES})

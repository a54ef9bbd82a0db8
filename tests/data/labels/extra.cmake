add_dependencies(${target} sample_catalog_names sample_ui_icons)

#include "shell/requests/handler_names.h"

#include "system/text.h"

// clang-format off
static constexpr std::string_view kDataNames[] = {
    // The menus themselves
    "check_keyboard", "check_QVSO_failed", "check_roster_changed", "controller_active", "controller_count",
    "controller_count_data", "controlmap_controllerlist", "controlmap_mappings", "controlmap_waiting",
    "data_available_videos", "data_controller_profiles", "data_credits", "data_current_league_team",
    "data_default_league", "data_joint_teams", "data_get_background", "data_get_control_machine",
    "data_global", "data_help", "data_ingame_mode", "data_ini_var_int", "data_ini_var_string",
    "data_key_press", "data_keyboard", "data_kits", "data_language", "data_league", "data_machine_id",
    "data_main_menu_which_sub", "data_matchfacts", "data_mem_stats", "data_options",
    "data_pad_pluggedness_status", "data_pause_online", "data_pause_title", "data_player_attributes",
    "data_quit_online", "data_quor_language", "data_quor_popup", "data_qv_tunes", "data_qvso_team_league",
    "data_region_language_code", "data_replay", "data_resolution_options", "data_rival", "data_screen",
    "data_side_count", "data_songimport", "data_songlist", "data_starting11", "data_sweden_check", "data_team",
    "data_team_names", "data_timer_online", "database_query", "enable_save_replay", "exitHeavyMode",
    "game_coming_from_be_save", "game_controller_config_enabled", "game_controller_count",
    "game_joint_enabled", "game_in_be", "game_in_practice", "game_lan_enabled", "game_NA_build",
    "game_platform", "game_replay_available", "game_resume_check_unplug", "game_roa_build", "game_sku",
    "game_state", "get_machine_side", "get_quor_controller_position", "get_unplugged_controller",
    "get_unplugged_controller_string", "get_video_mode", "is_kiv", "lang_make_string", "launch_qvso",
    "newball_get", "quor_data_nextscreen", "quor_is_in_pause_menu", "qvso_mode", "remember_sides",
    "replay_active", "side_count_index", "side_count_left", "side_count_right", "title_mode",
    "data_last_controller", "data_button_names", "data_replay_buttons", "data_squad_ratings",
    "data_screen_guard",
    // Competitions and the set-up of a match
    "check_entered_centralteam", "check_entered_fixtures", "check_entered_news", "check_entered_qualify",
    "check_entered_report", "check_entered_squad", "check_entered_teamman", "coop_player_list",
    "data_cpu_generate_roster", "data_fe_ingame_sub", "data_getactiveprofilename", "data_getsongstate",
    "data_getuserprofile", "data_leaders_board_info", "data_lk_default_team_names",
    "data_lk_randomize_teams", "data_myvorn", "data_myvorn_header", "data_profile_detail",
    "data_profile_list", "data_quor_demo_type", "data_scouting_report", "data_set_piece",
    "data_stadium_default", "data_stadiums", "data_team_news_fitness", "data_team_news_morale",
    "data_team_news_suspensions", "data_tm_fe_kick", "data_tm_fe_swap", "data_tm_fe_tactics",
    "data_tm_formation", "data_tm_kick", "data_tm_sub", "data_tm_tactics", "game_get_cpu_player",
    "game_player_bio_info", "game_player_info", "game_position_names", "game_team_names",
    "game_team_names_15Char", "game_team_names_start_one", "game_ten_game_morale", "get15CharTeamName",
    "get3CharTeamName", "get_active_profile", "get_active_profile_index", "get_be_user_teams",
    "get_country_list", "get_current_date", "get_current_date_formatted", "get_current_dateId",
    "get_current_match_type", "get_current_round_type", "get_current_user_match_type",
    "get_fixture_date_list", "get_fixtures_on_date", "get_knockout_data", "get_last_match_index",
    "get_league_data", "get_match_list", "get_next_user_index", "get_participating_teams",
    "get_pause_controller", "get_profile", "get_quor_startup_status", "get_random_teams", "get_round_type",
    "getHomeKitType", "getProfileStats", "getRandValue", "getTeamList", "getTeamName", "getTeamStats",
    "getTSlGrpInitData", "global_default_data", "inQuorFinal", "is_debug", "is_game_friendly",
    "is_game_restartable", "load_pk_list", "make_date", "match_facts_bookings", "match_facts_data",
    "match_facts_goalscorers", "match_facts_pitch_data", "prepare_next_user_game", "profile_names",
    "quor_336_fixture", "quor_336_info", "quor_336_is_knockout", "quor_extended_player_list",
    "quor_get_formation_matrix", "quor_get_formations", "quor_get_formations_pause", "quor_get_game_mode",
    "quor_get_kick_takers", "quor_get_kick_takers_pause", "quor_get_player_stats",
    "quor_get_player_stats_pause", "quor_get_quor_mode_winner", "quor_get_round",
    "quor_get_user_teams_finals", "quor_is_quor_mode_complete", "quor_knockout_table", "quor_league_table",
    "quor_mode_get_next_teams", "quor_mode_get_ticker_text", "quor_mode_return_from_be", "quor_player_list",
    "quor_pseudo_rand", "quor_seen_final_squad", "quor_squad_select", "quor_stadium_conditions",
    "quor_stadium_info", "quor_stadiums", "quor_stats_player", "quor_stats_team",
    "quor_tournament_get_next_teams", "quor_tournament_landk_portion", "quor_tournament_return_from_be",
    "quor_tourney_in_finals", "restore_tournament_settings", "simulate_to_match_number", "tourny_get_round",
    "data_side_leaders",
    // Linked and online play
    "check_enable_online", "data_09_whichMachineAmI", "data_81_60_status", "data_90_58_status",
    "data_93_58_status", "data_get_buddy_num", "data_get_online_supported_teams", "data_ol_add_buddy",
    "data_ol_block_buddy", "data_ol_challenge_accepted", "data_ol_challenge_game_settings",
    "data_ol_challenge_revoked", "data_ol_exitlobby", "data_ol_find_user", "data_ol_lobby",
    "data_ol_lobby_create_room", "data_ol_lobby_enter_room", "data_ol_lobby_leave_room",
    "data_ol_lobby_messages", "data_ol_lobby_notifications", "data_ol_lobby_rooms",
    "data_ol_lobby_user_list", "data_ol_lobby_user_num", "data_ol_lobby_user_stat", "data_ol_logoff",
    "data_ol_messages", "data_ol_messages_waiting", "data_ol_qvmessenger", "data_ol_remove_buddy",
    "data_ol_room_num_users", "data_ol_roster", "data_ol_server_news", "data_ol_stats",
    "data_ol_unblock_buddy", "game_ol_challenge_acceptcomplete", "get_buddy_status", "IsOnlineFlow",
    "loadTOS", "pc_data_connect", "pc_data_file_load", "pc_data_file_save", "pc_data_host",
    "pc_data_ip_address", "pc_data_network_chat", "pc_data_network_chat_editbox", "pc_data_network_ejected",
    "pc_data_network_game_started", "pc_data_network_games", "pc_data_network_join",
    "pc_data_network_machines", "pc_data_online_mode",
    "data_link_end", "data_link_sides", "data_link_turn", "data_ol_account", "data_ol_login",
    "data_ol_quick_messages", "data_ol_send_message", "data_ol_standing", "data_invitation",
    // Saved games
    "check_autoload_already_complete", "data_accomplishments", "loadsave_autoload_run",
    "loadsave_autosave_enabled", "loadsave_autosave_run", "loadsave_bootupcheck_run", "loadsave_canload",
    "loadsave_cansave", "loadsave_get_file_info", "loadsave_get_file_info_for_listbox",
    "loadsave_getrostername", "loadsave_limitfilelength",
    // Popups in a match
    "data_popup", "data_popup_room",
};
// clang-format on

// clang-format off
static constexpr std::string_view kCommandNames[] = {
    // The menus themselves
    "clear_QVSO_failed", "controlmap_restore", "controlmap_save", "data_clear_be_flag", "data_ss_default",
    "data_ss_end", "data_ss_start", "enterHeavyMode", "game_camera", "game_controller_profiles",
    "game_demo", "game_disconnect", "game_draw", "game_exit_to_windows", "game_final", "game_forfeit_no",
    "game_forfeit_yes", "game_general", "game_language", "game_load_valmo", "game_main_menu_which_sub",
    "game_oos", "game_options", "game_other_quit", "game_play_music", "game_quit", "game_replace_team",
    "game_replay_camera", "game_replay_end_zoom", "game_replay_enter", "game_replay_exit",
    "game_replay_fforward", "game_replay_frewind", "game_replay_hide", "game_replay_next_cam",
    "game_replay_play", "game_replay_reset", "game_replay_save", "game_replay_sforward", "game_replay_show",
    "game_replay_srewind", "game_replay_stop", "game_replay_zoom_in", "game_replay_zoom_out",
    "game_reset_database", "game_restart", "game_resume", "game_rosters", "game_set_language",
    "game_songlist", "game_start", "game_support", "game_zero_based_controller_profiles",
    "legal_screen_active", "newball_set", "quor_game_set_overtime", "quor_set_nextscreen",
    "reassign_aipads", "screen_comes_by_itself", "teamlogo_init", "teamlogo_shutdown", "teamlogo_update",
    "video_play",
    // Competitions and the set-up of a match
    "begin_loading_player_stats", "clear_coop", "clear_homeandaway", "clear_situationcreator",
    "clear_stats_cache", "data_player_selected_by_human", "data_selection_done", "data_userprofile",
    "finish_sim", "forfeit_next_user_game", "game_controllerpresets", "game_delete_dreammatch_teams",
    "game_fe_ingame_sub", "game_fe_sub", "game_kill_dreammatch", "game_mode_reset", "game_mode_select",
    "game_set_piece", "game_set_stadium", "game_set_tournament_options", "game_setactiveprofile",
    "game_setup_match_type", "game_songimport", "game_songnext", "game_songprev", "game_songstart",
    "game_songstop", "game_sub", "game_tactics", "game_tm_fe_kick", "game_tm_fe_tactics", "game_tm_kick",
    "get_next_user_game", "init_pk_list", "load_new_quor_tournament", "load_new_tournament",
    "multithreaded_get_next_user_game", "quor_clear_subs", "quor_commit_changes",
    "quor_commit_changes_pause", "quor_display_loading", "quor_fe_sub", "quor_fe_sub_pause",
    "quor_finals_squad_commit", "quor_hide_loading", "quor_init_team_mgmt", "quor_init_team_mgmt_extended",
    "quor_init_team_mgmt_pause", "quor_self_destruct", "quor_set_formations",
    "quor_set_formations_extended", "quor_set_formations_pause", "quor_set_kick_takers",
    "quor_set_kick_takers_extended", "quor_set_kick_takers_pause", "quor_squad_cancel", "quor_squad_commit",
    "quor_squad_init", "quor_squad_sub", "quor_stadium", "reset_pause_controller", "restore_squads",
    "save_squads", "set_active_profile", "set_coop", "set_entered_centralteam", "set_entered_fixtures",
    "set_entered_news", "set_entered_qualify", "set_entered_report", "set_entered_squad",
    "set_entered_teamman", "set_fixture_opponent", "set_homeandaway", "set_music_volume", "set_pk_kickers",
    "set_profile", "set_situationcreator", "start_quor_mode", "tournament_options", "data_keep_leaders",
    // Linked and online play
    "CancelRosterDownload", "data_09_switchWhoHasControl", "data_90_58_cancel", "data_90_58_init",
    "data_ol_lobby_game_chat", "data_ol_roster_init", "Enter_58_lobby", "Enter_p181", "Enter_p81",
    "game_94_58", "game_ol_abusereport", "game_ol_add_buddy", "game_ol_block_buddy",
    "game_ol_challenge_accept", "game_ol_challenge_decline", "game_ol_challenge_revoke",
    "game_ol_challenge_user", "game_ol_exitlobby", "game_ol_find_user", "game_ol_lobby_create_room",
    "game_ol_lobby_enter_room", "game_ol_lobby_leave_room", "game_ol_logoff", "game_ol_remove_buddy",
    "game_ol_roster", "game_ol_send_message", "game_ol_server_news", "game_ol_stats", "game_ol_stats_enter",
    "game_ol_unblock_buddy", "game_ol_update_con_quality", "Logoff_p84", "logoffPlayNow", "OnlineMode",
    "pc_game_connect", "pc_game_connect_cancel", "pc_game_file", "pc_game_host", "pc_game_host_cancel",
    "pc_game_machine_name", "pc_game_network_chat", "pc_game_network_chat_clear",
    "pc_game_network_chat_editbox", "pc_game_network_chat_shutdown", "pc_game_network_chat_startup",
    "pc_game_network_eject", "pc_game_network_game_start", "pc_game_network_initiate",
    "pc_game_network_join", "pc_game_network_leave", "pc_game_online_mode", "pc_game_online_shutdown",
    "pc_game_online_startup", "wait_for_other_machine", "data_link_leave", "data_link_place",
    "data_seat_people", "game_ol_account", "game_ol_link_cancel", "game_ol_login", "game_invitation_cancel",
    // Saved games
    "accepttoomany", "canload", "load_save_dialog_return", "loadsave_autoload",
    "loadsave_autoload_dialog_return", "loadsave_autosave", "loadsave_autosave_dialog_return",
    "loadsave_bootupcheck", "loadsave_bootupcheck_dialog_return", "loadsave_bootupcheck_skipIntro",
    "loadsave_delete", "loadsave_enter", "loadsave_load", "loadsave_save",
    // Popups in a match
    "game_popup",
};
// clang-format on

static constexpr std::string_view kDrawNames[] = {"3d_picinpic", "teamlogo_away", "teamlogo_home"};

static bool isBefore(std::string_view a, std::string_view b)
{
    return std::ranges::lexicographical_compare(a, b, {}, System::lowerCase, System::lowerCase);
}

static std::vector<std::string_view> sorted(std::span<const std::string_view> names)
{
    std::vector<std::string_view> result(names.begin(), names.end());
    std::ranges::sort(result, isBefore);
    return result;
}

std::span<const std::string_view> FEHANDLER_names(HandlerKind kind)
{
    static const std::array tables = {sorted(kDataNames), sorted(kCommandNames), sorted(kDrawNames)};
    return tables[std::size_t(kind)];
}

std::optional<std::size_t> FEHANDLER_find(HandlerKind kind, std::string_view name)
{
    const auto names = FEHANDLER_names(kind);
    const auto found = std::ranges::lower_bound(names, name, isBefore);
    if (found == names.end() || (kind == HandlerKind::draw ? *found != name : isBefore(name, *found)))
        return std::nullopt;
    return std::size_t(found - names.begin());
}

std::string_view FEHANDLER_nameOfRequest(std::string_view request)
{
    const std::size_t mark = request.find('?');
    return request.substr(0, mark != request.npos ? mark : request.find('.'));
}

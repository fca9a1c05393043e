-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.juriva_tell_of_answer(p_workspace_id uuid, p_record_id uuid, p_reader uuid, p_asked text) returns void
language plpgsql set search_path = '' as $$
declare v_details constant jsonb := jsonb_build_object('by', app.person_label(p_reader), 'message', left(p_asked, 300));
begin
  perform app.happened(m, 'researched', p_details => v_details) from public.juriva_matters m where id = p_record_id and workspace_id = p_workspace_id;
  perform app.happened(d, 'analysed', p_details => v_details) from public.juriva_documents d where id = p_record_id and workspace_id = p_workspace_id;
end $$;

select app.offer('public.juriva_tell_of_answer(uuid,uuid,uuid,text)', 'service_role');

create or replace function app.juriva_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v public.juriva_matters;
  v_known jsonb;
begin
  select * into v from public.juriva_matters where id = p_record_id;
  v_known := to_jsonb(v) || p_details;
  case p_action
    when 'set_status' then perform app.change_by_rule('public.juriva_matters', p_record_id, jsonb_build_object('status', p_settings ->> 'status'));
    when 'send_notification' then
      -- The log tells of it as well: otherwise nobody could see that this rule ran.
      perform app.happened(v, 'reminded', array[app.juriva_first_here(v.workspace_id, v.responsible_id, v.created_by)],
        jsonb_build_object('notice', app.filled(p_settings ->> 'message', v_known)));
    when 'add_deadline', 'add_milestone' then
      insert into public.juriva_events (workspace_id, matter_id, event_type, title, starts_on, owner_id, for_client)
      values (v.workspace_id, v.id, case p_action when 'add_deadline' then 'deadline' else 'milestone' end, app.filled(p_settings ->> 'title', v_known),
        app.workspace_day(v.workspace_id) + app.whole(p_settings ->> 'days'), v.responsible_id, p_action = 'add_milestone');
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;
set check_function_bodies = on;
-- End of the functions.

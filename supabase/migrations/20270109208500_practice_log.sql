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

create or replace function app.juriva_add_message(p_thread public.juriva_threads, p_message jsonb) returns public.juriva_messages
language plpgsql security definer set search_path = '' as $$
declare
  v public.juriva_messages;
  v_people uuid[];
begin
  insert into public.juriva_messages (workspace_id, thread_id, sender_id, sender_name, sender_email, body, earlier, files, mail_id)
  values (p_thread.workspace_id, p_thread.id, (p_message ->> 'sender_id')::uuid, left(coalesce(p_message ->> 'sender_name', 'Unknown'), 300),
    left(p_message ->> 'sender_email', 320), left(coalesce(nullif(trim(p_message ->> 'body', E' \r\n\t'), ''), '(no text)'), 100000),
    left(nullif(p_message ->> 'earlier', ''), 100000), app.list(p_message -> 'files'), left(nullif(p_message ->> 'mail_id', ''), 500))
  on conflict (thread_id, mail_id) do nothing returning * into v;
  if v.id is null then return v; end if;
  update public.juriva_threads set last_message = left(v.body, 300), last_at = v.created_at, last_by = v.sender_id where id = p_thread.id;
  select array_agg(user_id) into v_people from (
    select unnest(p_thread.participants || p_thread.created_by) as user_id union select unnest(app.people_named(p_thread.workspace_id, v.body))) p;
  -- Where nobody of them is left, whoever runs the workspace answers.
  if v.sender_id is null then v_people := v_people || app.juriva_first_here(p_thread.workspace_id, variadic v_people); end if;
  perform app.notify(p_thread, 'message', v_people, jsonb_build_object('notice', format('%s wrote: %s', v.sender_name, p_thread.subject), 'message', left(v.body, 300)));
  -- The log says who wrote and when. The words stay in the conversation.
  perform app.happened(p_thread, 'written', p_details => jsonb_build_object('by', v.sender_name));
  return v;
end $$;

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

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
  -- Whoever has put the conversation away finds it in the inbox again.
  update public.juriva_thread_marks set is_archived = false where thread_id = p_thread.id and is_archived and user_id is distinct from v.sender_id;
  select array_agg(user_id) into v_people from (
    select unnest(p_thread.participants || p_thread.created_by) as user_id union select unnest(app.people_named(p_thread.workspace_id, v.body))) p;
  -- Where nobody of them is left, whoever runs the workspace answers.
  if v.sender_id is null then v_people := v_people || app.juriva_first_here(p_thread.workspace_id, variadic v_people); end if;
  perform app.notify(p_thread, 'message', v_people, jsonb_build_object('notice', format('%s wrote: %s', v.sender_name, p_thread.subject), 'message', left(v.body, 300)));
  -- The log says who wrote and when. The words stay in the conversation.
  perform app.happened(p_thread, 'written', p_details => jsonb_build_object('by', v.sender_name));
  return v;
end $$;
set check_function_bodies = on;
-- End of the functions.

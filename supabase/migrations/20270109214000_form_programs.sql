-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.inquira_call(p_key_id uuid, p_action text, p_id uuid default null, p_before timestamptz default null) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_key public.inquira_api_keys;
  v_form public.inquira_forms;
  v_answer jsonb;
begin
  update public.inquira_api_keys set request_count = request_count + 1 where id = p_key_id returning * into v_key;
  perform app.act_as(v_key.created_by);
  case p_action
    when 'forms' then
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'title', title, 'status', status, 'slug', slug, 'updated_at', updated_at) order by updated_at desc, id), '[]')
      into v_answer from public.inquira_forms where workspace_id = v_key.workspace_id and id not in (select form_id from public.inquira_trash);
    when 'responses' then
      select coalesce(jsonb_agg(app.inquira_told_response(r) order by submitted_at desc, id), '[]') into v_answer from (
        select * from public.inquira_responses r
        where form_id = p_id and workspace_id = v_key.workspace_id and submitted_at < coalesce(p_before, 'infinity') order by submitted_at desc, id limit 200) r;
    when 'publish', 'close' then
      select * into v_form from public.inquira_forms where id = p_id and workspace_id = v_key.workspace_id and user_id = v_key.created_by;
      if v_form.id is not null then
        if p_action = 'publish' then v_form := public.inquira_publish(p_id); else v_form := public.inquira_close(p_id); end if;
        v_answer := jsonb_build_object('id', v_form.id, 'title', v_form.title, 'status', v_form.status, 'slug', v_form.slug);
      end if;
    when 'delete' then
      delete from public.inquira_responses where id = p_id and workspace_id = v_key.workspace_id returning jsonb_build_object('id', id) into v_answer;
  end case;
  perform app.act_as(null);
  return v_answer;
end $$;

select app.offer('public.inquira_call(uuid,text,uuid,timestamp with time zone)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

-- Programs that read forms with a key, and addresses that hear of answers. Both reach their maker's forms alone.

create or replace function public.inquira_make_key(p_workspace_id uuid, p_name text, p_permissions text[], p_expires_at timestamptz default null)
returns text language plpgsql security definer set search_path = '' as $$
declare v_key constant text := 'inquira_' || replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
begin
  if not p_workspace_id = any (app.my_workspaces('editor')) or p_workspace_id = any (app.ask_where('held_back')) then
    raise exception 'Only an editor can make keys.' using errcode = '42501';
  end if;
  insert into public.inquira_api_keys (workspace_id, created_by, name, prefix, key_hash, permissions, expires_at)
  values (p_workspace_id, auth.uid(), trim(p_name), left(v_key, 13), encode(sha256(v_key::bytea), 'hex'), to_jsonb(p_permissions), p_expires_at);
  return v_key;
end $$;
select app.offer('public.inquira_make_key(uuid,text,text[],timestamp with time zone)', 'authenticated');

-- Answers a program as its maker would see it.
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

-- An answer for other systems: each with its question as it was asked.
create or replace function app.inquira_told_response(p_response public.inquira_responses) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('id', p_response.id, 'form_id', p_response.form_id, 'respondent', p_response.respondent, 'email', p_response.email,
    'submitted_at', p_response.submitted_at, 'is_partial', p_response.partial, 'language', p_response.language,
    'answers', coalesce(jsonb_agg(jsonb_build_object('id', q ->> 'id', 'type', q ->> 'type', 'question', q ->> 'title', 'answer', p_response.answers -> (q ->> 'id'))
      order by n) filter (where p_response.answers ? (q ->> 'id')), '[]'))
  from public.inquira_versions v cross join jsonb_array_elements(v.form_snapshot -> 'questions') with ordinality e (q, n)
  where v.id = p_response.version_id
$$;

create or replace function app.inquira_tell(p_event text, p_form public.inquira_forms, p_response public.inquira_responses default null) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.inquira_webhooks where workspace_id = p_form.workspace_id and created_by = p_form.user_id and is_active) then return; end if;
  perform app.tell_webhooks('inquira', p_form.workspace_id, p_event,
    jsonb_build_object('form', jsonb_build_object('id', p_form.id, 'title', p_form.title))
      || case when p_response.id is null then '{}' else jsonb_build_object('response', app.inquira_told_response(p_response)) end,
    jsonb_build_object('workspace_id', p_form.workspace_id, 'created_by', p_form.user_id));
end $$;

-- Makes a webhook and gives the secret that its messages are signed with, this once.
create or replace function public.inquira_make_webhook(p_workspace_id uuid, p_name text, p_url text, p_events text[]) returns text
language plpgsql security definer set search_path = '' as $$
declare v_secret constant text := 'whsec_' || replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
begin
  if not p_workspace_id = any (app.my_workspaces('editor')) or p_workspace_id = any (app.ask_where('held_back')) then
    raise exception 'Only an editor can make webhooks.' using errcode = '42501';
  end if;
  insert into public.inquira_webhooks (workspace_id, created_by, name, url, events, secret)
  values (p_workspace_id, auth.uid(), trim(p_name), trim(p_url), p_events, v_secret);
  return v_secret;
end $$;
select app.offer('public.inquira_make_webhook(uuid,text,text,text[])', 'authenticated');

create or replace function public.inquira_try_webhook(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v_workspace_id constant uuid := (
  select workspace_id from public.inquira_webhooks where id = p_id and created_by = auth.uid() and workspace_id = any (app.my_workspaces('editor')));
begin
  if v_workspace_id is null then raise exception 'Only its maker can try this webhook.' using errcode = '42501'; end if;
  perform app.queue_delivery('inquira', v_workspace_id, p_id, 'test', '{"message": "This is a test."}');
end $$;
select app.offer('public.inquira_try_webhook(uuid)', 'authenticated');

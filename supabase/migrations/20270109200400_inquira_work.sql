-- Up to which answer the people were told whom a form's author wants to hear of them.
create table app.inquira_told (
  form_id uuid primary key references public.inquira_forms (id) on delete cascade,
  until timestamptz not null,
  told_at timestamptz not null default now()
);

-- What visitors took from their first step to the last.
alter table public.inquira_responses add column began_at timestamptz not null default now();

-- Answers as rules ask about them.
create view public.inquira_answered with (security_invoker = true) as
  select id, workspace_id, form_id, respondent, email, device, language, partial, submitted_at, answers as custom_fields from public.inquira_responses;
revoke all on public.inquira_answered from anon, authenticated;
grant select on public.inquira_answered to authenticated, service_role;

create table public.inquira_api_keys (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  prefix text not null,
  key_hash text not null unique,
  permissions jsonb not null default '["read"]',
  is_active boolean not null default true,
  expires_at timestamptz,
  last_used_at timestamptz,
  request_count int not null default 0,
  minute timestamptz,
  calls int not null default 0,
  calls_per_minute int not null default 60,
  created_at timestamptz not null default now()
);
create index on public.inquira_api_keys (created_by, workspace_id);
create index on public.inquira_api_keys (workspace_id);

create table public.inquira_webhooks (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  url text not null check (url ~ '^https?://\S+$' and length(url) <= 2000),
  events text[] not null default '{submission.created}',
  secret text not null check (length(secret) between 1 and 200),
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);
create index on public.inquira_webhooks (created_by, workspace_id);
create index on public.inquira_webhooks (workspace_id);

create table public.inquira_tests (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  form_id uuid not null references public.inquira_forms (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  goal text not null default 'Maximize submissions' check (length(goal) <= 300),
  status text not null default 'draft' check (status in ('draft', 'running', 'paused', 'completed')),
  -- [{id, name, description, version_id, trafficPercent, isControl}]
  variants jsonb not null check (jsonb_typeof(variants) = 'array' and length(variants::text) <= 20000),
  min_sample_size int not null default 200 check (min_sample_size between 1 and 10000000),
  winner_id text,
  started_at timestamptz,
  ended_at timestamptz,
  created_at timestamptz not null default now()
);
create index on public.inquira_tests (form_id);
create index on public.inquira_tests (workspace_id, created_at desc);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.inquira_open(p_slug text, p_network text, p_version_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_form public.inquira_forms;
  v_version public.inquira_versions;
begin
  select * into v_form from public.inquira_forms where slug = p_slug;
  if v_form.id is null or not app.inquira_is_open(v_form) then return null; end if;
  select * into v_version from public.inquira_versions where id = p_version_id and form_id = v_form.id;
  if v_version.id is null then
    select * into v_version from public.inquira_versions where id = app.inquira_next_version(v_form);
    if app.let_visitor('form ' || v_form.id || ' seen', p_network, 1000) then
      insert into public.inquira_form_views as v (form_id, version_id, day)
      values (v_form.id, v_version.id, app.workspace_day(v_form.workspace_id))
      on conflict (form_id, version_id, day) do update set views = v.views + 1;
    end if;
  end if;
  return jsonb_build_object('version_id', v_version.id, 'snapshot', v_version.form_snapshot);
end $$;

select app.offer('public.inquira_open(text,text,uuid)', 'service_role');

create or replace function public.inquira_take_answers(
  p_version_id uuid, p_visit text, p_network text, p_step int, p_is_final boolean, p_response jsonb
) returns text language plpgsql security definer set search_path = '' as $$
declare
  v_form public.inquira_forms;
  v public.inquira_responses;
  v_is_new boolean;
begin
  select f.* into v_form from public.inquira_forms f join public.inquira_versions n on n.form_id = f.id where n.id = p_version_id;
  select * into v from public.inquira_responses where form_id = v_form.id and visit = p_visit for update;
  v_is_new := v.id is null;
  if not v_is_new and not v.partial then return 'sent'; end if;
  if not app.inquira_is_open(v_form) then return 'closed'; end if;
  if v_is_new and not app.let_visitor('form ' || v_form.id || ' answered', p_network, 1000) then return 'throttled'; end if;

  insert into public.inquira_responses as r
    (workspace_id, form_id, version_id, visit, step, partial, answers, respondent, email, metadata, device, language)
  select v_form.workspace_id, v_form.id, p_version_id, p_visit, p_step, not p_is_final, answers, respondent, email, coalesce(metadata, '{}'), device, language
  from jsonb_populate_record(null::public.inquira_responses, p_response)
  on conflict (form_id, visit) do update set
    (version_id, step, partial, answers, respondent, email, metadata, device, language, submitted_at) = (
      excluded.version_id, excluded.step, excluded.partial, excluded.answers, excluded.respondent, excluded.email, excluded.metadata,
      excluded.device, excluded.language, now())
  -- Steps may arrive in another order than they were taken.
  where r.partial and (r.step < excluded.step or p_is_final)
  returning * into v;
  if v.id is null then return case when p_is_final then 'sent' else 'saved' end; end if;
  update public.inquira_files set response_id = v.id
  where form_id = v_form.id and visit = p_visit and response_id is null and v.answers::text like '%' || id || '%';
  if not p_is_final then return 'saved'; end if;

  -- What began because somebody had stopped ends.
  update public.rule_runs set status = 'ended' where record_id = v.id and status = 'active';
  perform app.happened(v, 'submitted', '{}', jsonb_build_object('by', v.respondent));
  perform app.inquira_tell('submission.created', v_form, v);
  if trim(coalesce(v_form.settings ->> 'submissionAlertRecipients', '')) <> '' then
    -- Several come in one letter: an address takes five an hour.
    perform app.wake_work('inquira-alert', greatest(now() + interval '1 minute', (
      select told_at + interval '13 minutes' from app.inquira_told where form_id = v_form.id)), jsonb_build_object('form_id', v_form.id));
  end if;
  return 'sent';
end $$;

select app.offer('public.inquira_take_answers(uuid,text,text,integer,boolean,jsonb)', 'service_role');

create or replace function public.inquira_care() returns void language plpgsql security definer set search_path = '' as $$
declare v public.inquira_responses;
begin
  -- Whoever hasn't gone on for an hour has stopped.
  for v in
    update public.inquira_responses set left_at = now() where id in (
      select id from public.inquira_responses where partial and left_at is null and submitted_at < now() - interval '1 hour'
      order by submitted_at limit 500 for update skip locked)
    returning *
  loop
    perform app.happened(v, 'partial', '{}', jsonb_build_object('by', v.respondent));
    perform app.inquira_tell('submission.partial', f, v) from public.inquira_forms f where id = v.form_id;
  end loop;
  delete from public.inquira_forms where id in (select form_id from public.inquira_trash where deleted_at < now() - interval '30 days' limit 20);
  delete from public.inquira_responses where id in (
    select r.id from public.inquira_forms f join public.inquira_responses r on r.form_id = f.id
    where app.whole(f.settings ->> 'retentionDays') > 0
      and r.submitted_at < now() - app.whole(f.settings ->> 'retentionDays') * interval '1 day' limit 2000);
  delete from public.inquira_files where id in (
    select id from public.inquira_files where response_id is null and created_at < now() - interval '2 days' limit 1000);
end $$;

select app.offer('public.inquira_care()', 'service_role');

create or replace function public.inquira_news(p_form_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('workspace_id', f.workspace_id, 'title', f.title, 'recipients', f.settings ->> 'submissionAlertRecipients',
    'until', max(r.submitted_at), 'count', count(r.id),
    'names', (array_agg(r.respondent order by r.submitted_at desc) filter (where r.respondent <> '—'))[:3])
  from public.inquira_forms f
  left join app.inquira_told t on t.form_id = f.id
  join public.inquira_responses r on r.form_id = f.id and not r.partial and r.submitted_at > coalesce(t.until, '-infinity')
  where f.id = p_form_id and f.user_id is not null group by f.id
$$;

select app.offer('public.inquira_news(uuid)', 'service_role');

create or replace function public.inquira_told_news(p_form_id uuid, p_until timestamptz) returns void
language sql security definer set search_path = '' as $$
  insert into app.inquira_told (form_id, until) values (p_form_id, p_until)
  on conflict (form_id) do update set until = excluded.until, told_at = now()
$$;

select app.offer('public.inquira_told_news(uuid,timestamptz)', 'service_role');

create or replace function public.inquira_publish(p_form_id uuid) returns public.inquira_forms
language plpgsql security definer set search_path = '' as $$
declare
  v_form public.inquira_forms := app.inquira_form(p_form_id);
  v_last public.inquira_versions;
  v_snapshot jsonb;
begin
  if exists (select from public.inquira_trash where form_id = p_form_id) then
    raise exception 'This form is in the trash. Restore it first.' using errcode = 'PT409';
  elsif not exists (
    select from jsonb_array_elements(v_form.questions) q where q ->> 'type' <> all ('{welcome,thankyou,statement,section}'))
  then
    raise exception 'Add a question first.' using errcode = 'PT422';
  end if;
  v_snapshot := jsonb_build_object('title', v_form.title, 'description', v_form.description, 'questions', v_form.questions, 'theme', v_form.theme,
    'logic_rules', v_form.logic_rules, 'settings', v_form.settings, 'language', v_form.language,
    'languages', (
      select coalesce(jsonb_agg(jsonb_build_object('code', language_code, 'name', language_name, 'nativeName', native_name) order by created_at, id), '[]')
      from public.inquira_form_languages where form_id = p_form_id and is_active),
    'translations', (
      select coalesce(jsonb_object_agg(language_code, texts), '{}') from (
        select language_code, jsonb_object_agg(string_key, string_value) as texts from public.inquira_translations t
        where form_id = p_form_id and string_value <> ''
          and exists (select from public.inquira_form_languages l where l.form_id = t.form_id and l.language_code = t.language_code and is_active)
        group by language_code) l));
  select * into v_last from public.inquira_versions where form_id = p_form_id order by version_number desc limit 1;
  if v_last.form_snapshot is distinct from v_snapshot then
    insert into public.inquira_versions (form_id, version_number, form_snapshot, created_by)
    values (p_form_id, coalesce(v_last.version_number, 0) + 1, v_snapshot, auth.uid()) returning * into v_last;
  end if;
  update public.inquira_forms set status = 'published', published_at = now(), closed_at = null, version_id = v_last.id,
    slug = coalesce(slug, concat_ws('-', nullif(trim('-' from left(regexp_replace(lower(title), '[^a-z0-9]+', '-', 'g'), 40)), ''),
      left(replace(gen_random_uuid()::text, '-', ''), 10)))
  where id = p_form_id returning * into v_form;
  perform app.happened(v_form, 'published', '{}', jsonb_build_object('version', v_last.version_number));
  perform app.inquira_tell('form.published', v_form);
  return v_form;
end $$;

select app.offer('public.inquira_publish(uuid)', 'authenticated');

create or replace function public.inquira_close(p_form_id uuid) returns public.inquira_forms
language plpgsql security definer set search_path = '' as $$
declare v_form public.inquira_forms := app.inquira_form(p_form_id);
begin
  if v_form.status <> 'published' then return v_form; end if;
  update public.inquira_forms set status = 'closed', closed_at = now() where id = p_form_id returning * into v_form;
  perform app.happened(v_form, 'closed');
  perform app.inquira_tell('form.closed', v_form);
  return v_form;
end $$;

select app.offer('public.inquira_close(uuid)', 'authenticated');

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

create or replace function public.inquira_call(p_key_id uuid, p_action text, p_id uuid default null, p_before timestamptz default null) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_key public.inquira_api_keys;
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
    when 'delete' then
      delete from public.inquira_responses where id = p_id and workspace_id = v_key.workspace_id returning jsonb_build_object('id', id) into v_answer;
  end case;
  perform app.act_as(null);
  return v_answer;
end $$;

select app.offer('public.inquira_call(uuid,text,uuid,timestamp with time zone)', 'service_role');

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

create or replace function app.harmless(p_text text) returns text language sql immutable set search_path = '' as $$
  select left(trim(regexp_replace(regexp_replace(p_text, '\S*(://|www\.|\w\.[[:alpha:]]{2,})\S*', '…', 'gi'), '\s+', ' ', 'g')), 80)
$$;

create or replace function app.inquira_write(p_response public.inquira_responses, p_subject text, p_text text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_form constant public.inquira_forms := (select f from public.inquira_forms f where id = p_response.form_id);
begin
  if not app.is_address(coalesce(p_response.email, '')) then raise exception 'This answer names no email address.'; end if;
  perform public.schedule_work('inquira-letter', jsonb_build_object('workspace_id', p_response.workspace_id, 'form_id', p_response.form_id,
    'to', p_response.email, 'subject', left(p_subject, 200), 'text', left(p_text, 5000), 'form_name', v_form.title, 'lane', p_response.form_id));
end $$;

create or replace function app.inquira_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v public.inquira_responses;
  v_title text;
  v_known jsonb;
  v_project_id uuid;
begin
  select * into v from public.inquira_responses where id = p_record_id;
  select title into v_title from public.inquira_forms where id = v.form_id;
  v_known := jsonb_build_object('form_name', v_title, 'name', nullif(v.respondent, '—'), 'email', v.email);
  case p_action
    when 'send_email' then
      v_known := v_known || jsonb_build_object('name', app.harmless(v.respondent), 'email', '');
      perform app.inquira_write(v, app.filled(p_settings ->> 'subject', v_known), app.filled(p_settings ->> 'message', v_known));
    when 'notify_team' then
      perform app.notify(v, 'rule', array(
        select auth.uid() union select user_id from public.inquira_members where workspace_id = v.workspace_id and owner_id = auth.uid()),
        jsonb_build_object('notice', app.filled(p_settings ->> 'message', v_known)));
    when 'create_task' then
      select id into v_project_id from public.workstep_projects where workspace_id = v.workspace_id and status = 'active' order by updated_at desc, id limit 1;
      if v_project_id is null then raise exception 'Workstep has no project yet that the task could go to.'; end if;
      insert into public.workstep_tasks (workspace_id, project_id, title, due_date, assignee_id, position)
      values (v.workspace_id, v_project_id, left(app.filled(p_settings ->> 'title', v_known), 1000),
        app.workspace_day(v.workspace_id) + app.whole(p_settings ->> 'days'), auth.uid(), extract(epoch from now()));
    when 'add_contact' then
      if v.email is null then raise exception 'This answer names no email address.'; end if;
      insert into public.dealwright_contacts (workspace_id, name, email)
      select v.workspace_id, left(coalesce(nullif(v.respondent, '—'), v.email), 200), v.email
      where not exists (
        select from public.dealwright_contacts where workspace_id = v.workspace_id and deleted_at is null and lower(email) = lower(v.email));
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;

create or replace function app.inquira_next_version(p_form public.inquira_forms) returns uuid
language plpgsql volatile security definer set search_path = '' as $$
declare
  v_variants constant jsonb := (select variants from public.inquira_tests where form_id = p_form.id and status = 'running' order by started_at desc, id limit 1);
  v_draw double precision := random() * 100;
  v record;
begin
  for v in select (x ->> 'version_id')::uuid as version_id, (x ->> 'trafficPercent')::int as share from jsonb_array_elements(app.list(v_variants)) x loop
    v_draw := v_draw - v.share;
    if v_draw < 0 and exists (select from public.inquira_versions where id = v.version_id and form_id = p_form.id) then return v.version_id; end if;
  end loop;
  return p_form.version_id;
end $$;

create or replace function public.inquira_test_figures(p_workspace_id uuid)
returns table (test_id uuid, version_id uuid, views bigint, began bigint, submissions bigint, seconds double precision)
language sql stable set search_path = '' as $$
  select t.id, x.version_id, coalesce((
      select sum(v.views) from public.inquira_form_views v
      where v.version_id = x.version_id and v.day >= (t.started_at at time zone app.workspace_zone(p_workspace_id))::date
        and v.day <= coalesce((t.ended_at at time zone app.workspace_zone(p_workspace_id))::date, 'infinity')), 0)::bigint,
    count(r.id), count(r.id) filter (where not r.partial),
    avg(extract(epoch from r.submitted_at - r.began_at)) filter (where not r.partial)
  from public.inquira_tests t
  cross join lateral (select (e ->> 'version_id')::uuid as version_id from jsonb_array_elements(t.variants) e) x
  left join public.inquira_responses r on r.version_id = x.version_id and r.began_at between t.started_at and coalesce(t.ended_at, 'infinity')
  where t.workspace_id = p_workspace_id and t.started_at is not null
  group by t.id, x.version_id
$$;

select app.offer('public.inquira_test_figures(uuid)', 'authenticated');

create or replace function public.inquira_run_test(p_id uuid, p_status text, p_winner text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_test public.inquira_tests;
  v_form public.inquira_forms;
begin
  select * into v_test from public.inquira_tests where id = p_id;
  v_form := app.inquira_form(v_test.form_id);
  if p_status = 'running' then
    if v_form.status <> 'published' then raise exception 'Publish the form first.' using errcode = 'PT409'; end if;
    if exists (select from public.inquira_tests where form_id = v_form.id and status = 'running' and id <> p_id) then
      raise exception 'Another test of this form is running.' using errcode = 'PT409';
    end if;
  end if;
  update public.inquira_tests set status = p_status, winner_id = p_winner,
    started_at = case when p_status = 'running' then coalesce(started_at, now()) else started_at end,
    ended_at = case when p_status = 'completed' then now() end
  where id = p_id and status <> 'completed';
  if not found then raise exception 'This test has ended.' using errcode = 'PT409'; end if;
  if p_winner is not null then
    update public.inquira_forms set version_id = (
      select id from public.inquira_versions where form_id = v_form.id and id::text = (
        select x ->> 'version_id' from jsonb_array_elements(v_test.variants) x where x ->> 'id' = p_winner))
    where id = v_form.id;
  end if;
end $$;

select app.offer('public.inquira_run_test(uuid,text,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

select app.protect_personal('public.inquira_api_keys', 'created_by', 'editor'), app.protect_personal('public.inquira_webhooks', 'created_by', 'editor');
select app.hide_columns('public.inquira_api_keys', 'key_hash');
revoke insert, update on public.inquira_api_keys from authenticated;
grant update (is_active) on public.inquira_api_keys to authenticated;
revoke insert, update on public.inquira_webhooks from authenticated;
grant update (is_active) on public.inquira_webhooks to authenticated;
select app.open_keys('inquira', 'public.inquira_api_keys'), app.open_webhooks('inquira', 'public.inquira_webhooks');

select app.protect_on_form('public.inquira_tests'), app.keep_in_workspace('public.inquira_tests');
-- It begins and ends by its own command.
revoke update on public.inquira_tests from authenticated;
grant update (name, goal, variants, min_sample_size) on public.inquira_tests to authenticated;

select app.open_rules('inquira', 'public.inquira_answered', 'app.inquira_act', 'workflows', 'editor', 'form_id', true);
select app.announce('public.inquira_api_keys', 'public.inquira_webhooks', 'public.inquira_tests');

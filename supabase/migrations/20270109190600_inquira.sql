-- Forms: what people ask, in the versions that visitors were given, and what these answered.

alter table app.heraldo_visits rename to visits;

create table public.inquira_forms (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  -- Its author. Without one nobody sees it.
  user_id uuid default auth.uid() references auth.users (id) on delete set null,
  title text not null default 'Untitled Form' check (length(title) <= 500),
  description text check (length(description) <= 5000),
  questions jsonb not null default '[]' check (jsonb_typeof(questions) = 'array' and length(questions::text) <= 1000000),
  theme jsonb not null default '{"primaryColor": "#6366F1", "backgroundColor": "#ffffff", "fontFamily": "Inter", "borderRadius": "12px", "backgroundType": "solid", "darkMode": false}'
    check (jsonb_typeof(theme) = 'object' and length(theme::text) <= 20000),
  settings jsonb not null default '{}' check (jsonb_typeof(settings) = 'object' and length(settings::text) <= 50000
    and coalesce(settings ->> 'closesOn', '2000-01-01') ~ '^[12]\d{3}-(0[1-9]|1[0-2])-([012]\d|3[01])$'
    and coalesce(settings ->> 'mostResponses', '1') ~ '^[1-9]\d{0,8}$' and coalesce(settings ->> 'retentionDays', '1') ~ '^[1-9]\d{0,4}$'),
  logic_rules jsonb not null default '{}' check (jsonb_typeof(logic_rules) = 'object' and length(logic_rules::text) <= 200000),
  tags text[] not null default '{}' check (cardinality(tags) <= 100),
  folder text check (length(folder) <= 200),
  -- In which its own texts are written.
  language text not null default 'en' check (language ~ '^[a-z]{2}(-[A-Z]{2})?$'),
  status text not null default 'draft' check (status in ('draft', 'published', 'closed')),
  slug text unique,
  published_at timestamptz,
  closed_at timestamptz,
  version_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.inquira_forms (workspace_id, updated_at desc);
create index on public.inquira_forms (user_id) where user_id is not null;

create table public.inquira_members (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  owner_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  user_id uuid not null references auth.users (id) on delete cascade,
  role text not null default 'viewer' check (role in ('viewer', 'commenter', 'editor')),
  created_at timestamptz not null default now(),
  unique (workspace_id, owner_id, user_id),
  check (user_id <> owner_id)
);
create index on public.inquira_members (user_id, workspace_id);

create table public.inquira_trash (
  form_id uuid primary key references public.inquira_forms (id) on delete cascade,
  deleted_by uuid not null default auth.uid() references auth.users (id) on delete cascade,
  deleted_at timestamptz not null default now()
);
create index on public.inquira_trash (deleted_by, deleted_at desc);

create table public.inquira_versions (
  id uuid primary key default gen_random_uuid(),
  form_id uuid not null references public.inquira_forms (id) on delete cascade,
  version_number int not null,
  form_snapshot jsonb not null,
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (form_id, version_number)
);
create index on public.inquira_versions (created_by) where created_by is not null;
alter table public.inquira_forms add foreign key (version_id) references public.inquira_versions (id) on delete set null;
create index on public.inquira_forms (version_id) where version_id is not null;

create table public.inquira_responses (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  form_id uuid not null references public.inquira_forms (id) on delete cascade,
  -- With its questions the answers are read.
  version_id uuid not null references public.inquira_versions (id) on delete cascade,
  -- The digest of what only the visitor's page knows.
  visit text not null,
  step int not null default 0,
  partial boolean not null default true,
  answers jsonb not null default '{}' check (jsonb_typeof(answers) = 'object' and length(answers::text) <= 500000),
  -- What whoever answered is called, and where they can be reached.
  respondent text not null default '—' check (length(respondent) <= 300),
  email text check (length(email) <= 320),
  metadata jsonb not null default '{}',
  device text check (length(device) <= 20),
  language text check (length(language) <= 10),
  -- When a partial answer was taken to be all that comes.
  left_at timestamptz,
  submitted_at timestamptz not null default now(),
  unique (form_id, visit)
);
create index on public.inquira_responses (form_id, submitted_at desc, id);
create index on public.inquira_responses (workspace_id, submitted_at);
create index on public.inquira_responses (version_id);
create index on public.inquira_responses (submitted_at) where partial and left_at is null;

create table public.inquira_files (
  id uuid primary key,
  form_id uuid not null references public.inquira_forms (id) on delete cascade,
  visit text not null,
  question_id text not null,
  path text not null,
  name text not null,
  size bigint not null,
  -- Empty until an answer names it.
  response_id uuid references public.inquira_responses (id) on delete cascade,
  created_at timestamptz not null default now()
);
create index on public.inquira_files (form_id, visit);
create index on public.inquira_files (response_id);
create index on public.inquira_files (created_at) where response_id is null;

-- How often a version was opened on a day.
create table public.inquira_form_views (
  form_id uuid not null references public.inquira_forms (id) on delete cascade,
  version_id uuid not null references public.inquira_versions (id) on delete cascade,
  day date not null,
  views int not null default 1,
  primary key (form_id, version_id, day)
);
create index on public.inquira_form_views (version_id);

create table public.inquira_form_languages (
  id uuid primary key default gen_random_uuid(),
  form_id uuid not null references public.inquira_forms (id) on delete cascade,
  language_code text not null check (language_code ~ '^[a-z]{2}(-[A-Z]{2})?$'),
  language_name text not null check (length(language_name) <= 100),
  native_name text not null check (length(native_name) <= 100),
  is_default boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  unique (form_id, language_code)
);

create table public.inquira_translations (
  form_id uuid not null,
  language_code text not null,
  string_key text not null check (length(string_key) <= 500),
  string_value text not null check (length(string_value) <= 10000),
  updated_at timestamptz not null default now(),
  primary key (form_id, language_code, string_key),
  -- They go with their language.
  foreign key (form_id, language_code) references public.inquira_form_languages (form_id, language_code) on delete cascade
);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.heraldo_count_visit(text,text);

create or replace function app.count_visit(p_about text, p_visitor text) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  insert into app.visits as v (about, visitor) values (p_about, p_visitor)
  on conflict (about, visitor, hour) do update set count = v.count + 1 returning count into v_count;
  delete from app.visits where (about, visitor, hour) in (
    select about, visitor, hour from app.visits where hour < now() - interval '30 days' limit 20 for update skip locked);
  return v_count;
end $$;

create or replace function app.let_visitor(p_about text, p_visitor text, p_most int default 300) returns boolean
language sql security definer set search_path = '' as $$
  select app.count_visit(p_about, p_visitor) <= p_most
$$;

create or replace function public.dealwright_let_visitor(p_digest text, p_visitor text) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v_id constant uuid := (select id from public.dealwright_api_keys where key_hash = p_digest and permissions ? 'form');
begin
  return v_id is null or app.let_visitor('leads ' || v_id, p_visitor);
end $$;

select app.offer('public.dealwright_let_visitor(text,text)', 'service_role');

create or replace function public.heraldo_daily(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_known_until constant date := (select max(date) from public.heraldo_subscriber_daily_stats where workspace_id = p_workspace_id);
begin
  -- How keenly a list reads is known of the day that has just ended alone.
  insert into public.heraldo_subscriber_daily_stats (workspace_id, date, total_subscribers, new_subscribers, unsubscribes, engagement_score)
  select p_workspace_id, d.*, case when date = today - 1 then (
    select (figures #>> '{grades,average}')::numeric from public.heraldo_audience_figures where workspace_id = p_workspace_id) end
  from public.heraldo_list_days(p_workspace_id, 90) d, lateral (select (now() at time zone app.workspace_zone(p_workspace_id))::date as today) t
  where date < today on conflict (workspace_id, date) do nothing;
  perform app.heraldo_report(p_workspace_id, v_known_until);
  -- Whoever never confirmed isn't waited for any longer.
  update public.heraldo_automation_contacts set status = 'exited'
  where workspace_id = p_workspace_id and status = 'waiting' and due_at is null and entered_at < now() - interval '30 days';
  delete from app.heraldo_message_fields where created_at < now() - interval '7 days';
end $$;

select app.offer('public.heraldo_daily(uuid)', 'service_role');

create or replace function app.heraldo_see_form(p_id uuid, p_visitor text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if app.let_visitor('form ' || p_id, p_visitor) then update public.heraldo_forms set views = views + 1 where id = p_id; end if;
end $$;

create or replace function public.heraldo_submit_form(p_id uuid, p_values jsonb, p_visitor text, p_page_code text default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_form public.heraldo_forms;
  v_audience public.heraldo_audiences;
  v_email constant text := lower(trim(p_values ->> 'email'));
  v_reader public.heraldo_subscribers;
  v_missing text;
  v_has_left boolean;
  v_is_member boolean;
begin
  select * into v_form from public.heraldo_forms where id = p_id and status = 'published';
  if not found then return null; end if;
  if not app.let_visitor('sign-ups', p_visitor) or not app.let_visitor('form ' || p_id || ' sent', 'anybody', 3000) then
    raise exception 'Too many sign-ups from here. Please try again in an hour.' using errcode = 'PT429', detail = 'throttled';
  end if;
  if coalesce(v_email, '') !~ '^[^\s@<>,;"]+@[^\s@<>,;"]+\.[^\s@<>,;"]+$' or length(v_email) > 254 then
    raise exception 'Please enter your email address.' using errcode = 'PT422', detail = 'email';
  end if;
  -- The welcome greets by name. It would carry anybody's advertisement to any address.
  if concat_ws(' ', p_values ->> 'first_name', p_values ->> 'last_name') ~* '://|www\.' then
    raise exception 'Please enter your name without a web address.' using errcode = 'PT422';
  end if;
  select field ->> 'label' into v_missing from jsonb_array_elements(app.heraldo_form_for_visitors(v_form) -> 'fields') field
  where (field ->> 'is_required')::boolean and trim(coalesce(p_values ->> (field ->> 'name'), '')) = '' limit 1;
  if v_missing is not null then raise exception 'Please fill in “%”.', v_missing using errcode = 'PT422'; end if;
  select * into v_audience from public.heraldo_audiences where id = v_form.audience_id;

  select * into v_reader from public.heraldo_subscribers where workspace_id = v_form.workspace_id and lower(email) = v_email limit 1 for update;
  if not found then
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, source, custom_fields)
    select v_form.workspace_id, v_email, left(nullif(trim(p_values ->> 'first_name'), ''), 200), left(nullif(trim(p_values ->> 'last_name'), ''), 200),
      left(nullif(trim(p_values ->> 'phone'), ''), 50), case when p_page_code is null then 'form' else 'landing_page' end, (
        select coalesce(jsonb_object_agg(c.name, left(p_values ->> c.name, 1000)), '{}') from public.heraldo_custom_fields c
        where c.workspace_id = v_form.workspace_id and v_form.fields::jsonb ? c.name and trim(p_values ->> c.name) <> '')
    on conflict do nothing returning * into v_reader;
    if v_reader.id is null then
      select * into v_reader from public.heraldo_subscribers where workspace_id = v_form.workspace_id and lower(email) = v_email limit 1 for update;
    end if;
  end if;
  v_has_left := v_reader.unsubscribed_at is not null;
  v_is_member := exists (select from public.heraldo_audience_subscribers where audience_id = v_audience.id and subscriber_id = v_reader.id and confirmed_at is not null);

  if v_has_left or v_audience.double_optin and not v_is_member then
    insert into public.heraldo_audience_subscribers (audience_id, workspace_id, subscriber_id, confirmed_at, form_id)
    values (v_audience.id, v_form.workspace_id, v_reader.id, null, p_id)
    on conflict (audience_id, subscriber_id) do update set confirmed_at = null, form_id = excluded.form_id;
    perform app.heraldo_ask_to_confirm(v_audience, v_email);
  elsif not v_is_member then
    insert into public.heraldo_audience_subscribers (audience_id, workspace_id, subscriber_id, confirmed_at, form_id)
    values (v_audience.id, v_form.workspace_id, v_reader.id, now(), p_id)
    on conflict (audience_id, subscriber_id) do update set confirmed_at = now(), form_id = excluded.form_id;
  elsif not exists (select from public.heraldo_automation_contacts where subscriber_id = v_reader.id and entered_at > now() - interval '1 day') then
    -- Asked again for what the form promises.
    perform app.heraldo_start(v_form.workspace_id, 'form', p_id::text, array[v_reader.id]);
  end if;

  update public.heraldo_forms set submissions = submissions + 1 where id = p_id;
  update public.heraldo_landing_pages set conversions = conversions + 1 where code = p_page_code and workspace_id = v_form.workspace_id;
  perform app.heraldo_tell_readers(v_form.workspace_id, '{form.submitted}', array[v_reader.id], jsonb_build_object('form', jsonb_build_object('id', v_form.id, 'name', v_form.name)));
  perform app.heraldo_notify(v_form.workspace_id, 'new_subscriber', '%s came in by a form', v_form.name, null, 1);
  return jsonb_build_object('asks_to_confirm', v_audience.double_optin, 'thanks', v_form.texts ->> 'thanks');
end $$;

select app.offer('public.heraldo_submit_form(uuid,jsonb,text,text)', 'service_role');

create or replace function public.heraldo_open_page(p_code text, p_visitor text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_page public.heraldo_landing_pages;
  v_forms public.heraldo_forms[];
begin
  select * into v_page from public.heraldo_landing_pages where code = p_code and status = 'published';
  if not found then return null; end if;
  if app.let_visitor('page ' || v_page.id, p_visitor) then update public.heraldo_landing_pages set views = views + 1 where id = v_page.id; end if;
  v_forms := array(
    select f from public.heraldo_forms f
    where f.workspace_id = v_page.workspace_id and f.status = 'published' and f.id::text in (select c ->> 'form_id' from jsonb_array_elements(v_page.contents) c));
  perform app.heraldo_see_form((f).id, p_visitor) from unnest(v_forms) f;
  return jsonb_build_object('name', v_page.name, 'code', v_page.code, 'sections', v_page.sections::jsonb, 'contents', v_page.contents,
    'forms', (select coalesce(jsonb_agg(app.heraldo_form_for_visitors(f)), '[]') from unnest(v_forms) f));
end $$;

select app.offer('public.heraldo_open_page(text,text)', 'service_role');

create or replace function public.heraldo_follow_link(p_code text, p_visitor text) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_link public.heraldo_utm_links;
  v_is_new boolean;
begin
  select * into v_link from public.heraldo_utm_links where short_code = p_code and is_active;
  if not found then return null; end if;
  v_is_new := not exists (select from app.visits where about = 'link ' || v_link.id and visitor = p_visitor);
  if app.let_visitor('link ' || v_link.id, p_visitor) then
    update public.heraldo_utm_links set click_count = click_count + 1, unique_clicks = unique_clicks + v_is_new::int, last_clicked_at = now() where id = v_link.id;
  end if;
  return v_link.full_url;
end $$;

select app.offer('public.heraldo_follow_link(text,text)', 'service_role');

create or replace function app.my_form_authors(p_least text default 'viewer') returns text[]
language sql stable security definer set search_path = '' as $$
  with places as (select unnest(app.my_workspaces(case p_least when 'editor' then 'editor' else 'viewer' end)) as id)
  select coalesce(array_agg(place), '{}') from (
    select id || ' ' || auth.uid() as place from places
    union all
    select m.workspace_id || ' ' || m.owner_id from public.inquira_members m join places on places.id = m.workspace_id
    where m.user_id = auth.uid() and array_position('{viewer,commenter,editor}', m.role) >= array_position('{viewer,commenter,editor}', p_least)) p
$$;

create or replace function app.inquira_form(p_id uuid, p_least text default 'editor') returns public.inquira_forms
language plpgsql security definer set search_path = '' as $$
declare v_form public.inquira_forms;
begin
  select * into v_form from public.inquira_forms
  where id = p_id and workspace_id || ' ' || user_id = any (app.my_form_authors(p_least)) for update;
  if v_form.id is null then raise exception 'You may not change this form, or it no longer exists.' using errcode = '42501'; end if;
  return v_form;
end $$;

create or replace function app.protect_on_form(p_table regclass, p_is_written boolean default true) returns void
language plpgsql set search_path = '' as $$
declare v_write constant text := 'form_id in (select id from public.inquira_forms
  where workspace_id || '' '' || user_id = any ((select app.my_form_authors(''editor''))::text[]))';
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated using (form_id in (select id from public.inquira_forms))', p_table);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, v_write);
  if not p_is_written then return; end if;
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, v_write);
  execute format('create policy change on %s for update to authenticated using (%s)', p_table, v_write);
end $$;

create or replace function app.inquira_may_use_answers(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not p_write and not exists (
    select from unnest(p_paths) path left join public.inquira_forms f
      on f.id = app.as_id(split_part(path, '/', 4)) and f.workspace_id = app.as_id(split_part(path, '/', 1))
        and f.workspace_id || ' ' || f.user_id = any (app.my_form_authors())
    where f.id is null)
$$;

create or replace function app.inquira_pass_on() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_next uuid;
begin
  if tg_op = 'UPDATE' and new.role <> 'guest' then return null; end if;
  v_next := app.first_here(old.workspace_id, variadic array(
    select user_id from public.inquira_members
    where workspace_id = old.workspace_id and owner_id = old.user_id and role = 'editor' order by created_at, id));
  delete from public.inquira_members where workspace_id = old.workspace_id and old.user_id in (owner_id, user_id);
  if v_next is not null and v_next <> old.user_id then
    update public.inquira_forms set user_id = v_next where workspace_id = old.workspace_id and user_id = old.user_id;
    update public.inquira_trash set deleted_by = v_next
    where deleted_by = old.user_id and form_id in (select id from public.inquira_forms where workspace_id = old.workspace_id and user_id = v_next);
  end if;
  return null;
end $$;

create or replace function app.inquira_is_open(p_form public.inquira_forms) returns boolean
language sql stable security definer set search_path = '' as $$
  select p_form.status = 'published' and not exists (select from public.inquira_trash where form_id = p_form.id)
    and coalesce((p_form.settings ->> 'closesOn')::date >= app.workspace_day(p_form.workspace_id), true)
    and coalesce((p_form.settings ->> 'mostResponses')::int > (
      select count(*) from public.inquira_responses where form_id = p_form.id and not partial), true)
$$;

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
    select * into v_version from public.inquira_versions where id = v_form.version_id;
    if app.let_visitor('form ' || v_form.id || ' seen', p_network, 1000) then
      insert into public.inquira_form_views as v (form_id, version_id, day)
      values (v_form.id, v_version.id, app.workspace_day(v_form.workspace_id))
      on conflict (form_id, version_id, day) do update set views = v.views + 1;
    end if;
  end if;
  return jsonb_build_object('version_id', v_version.id, 'snapshot', v_version.form_snapshot);
end $$;

select app.offer('public.inquira_open(text,text,uuid)', 'service_role');

create or replace function public.inquira_version(p_slug text, p_version_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('form_id', f.id, 'workspace_id', f.workspace_id, 'owner_id', f.user_id, 'snapshot', v.form_snapshot)
  from public.inquira_versions v join public.inquira_forms f on f.id = v.form_id where v.id = p_version_id and f.slug = p_slug
$$;

select app.offer('public.inquira_version(text,uuid)', 'service_role');

create or replace function public.inquira_note_file(p_version_id uuid, p_visit text, p_network text, p_file jsonb) returns text
language plpgsql security definer set search_path = '' as $$
declare v_form constant public.inquira_forms := (
  select f from public.inquira_forms f join public.inquira_versions v on v.form_id = f.id where v.id = p_version_id);
begin
  if not app.inquira_is_open(v_form) then return 'closed'; end if;
  if exists (select from public.inquira_responses where form_id = v_form.id and visit = p_visit and not partial) then return 'sent'; end if;
  if (select count(*) from public.inquira_files where form_id = v_form.id and visit = p_visit) >= 50
    or not app.let_visitor('form ' || v_form.id || ' files', p_network, 1000)
  then
    return 'throttled';
  end if;
  insert into public.inquira_files (id, form_id, visit, question_id, path, name, size)
  select id, v_form.id, p_visit, question_id, path, name, size from jsonb_populate_record(null::public.inquira_files, p_file);
  return 'open';
end $$;

select app.offer('public.inquira_note_file(uuid,text,text,jsonb)', 'service_role');

create or replace function public.inquira_visit_files(p_version_id uuid, p_visit text) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_object_agg(f.id, jsonb_build_object('question_id', f.question_id, 'path', f.path)), '{}')
  from public.inquira_files f join public.inquira_versions v on v.form_id = f.form_id where v.id = p_version_id and f.visit = p_visit
$$;

select app.offer('public.inquira_visit_files(uuid,text)', 'service_role');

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
  perform app.happened(v, 'submitted', '{}', jsonb_build_object('by', v.respondent, 'form_id', v.form_id, 'form_name', v_form.title));
  if trim(coalesce(v_form.settings ->> 'submissionAlertRecipients', '')) <> '' then
    perform app.wake_work('inquira-alert', now() + interval '1 minute', jsonb_build_object('form_id', v_form.id));
  end if;
  return 'sent';
end $$;

select app.offer('public.inquira_take_answers(uuid,text,text,integer,boolean,jsonb)', 'service_role');

create or replace function app.inquira_remove_files() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('inquira-remove-files', jsonb_build_object('paths', array_agg(path)))
  from (select path, (row_number() over () - 1) / 200 as part from gone) g group by part;
  return null;
end $$;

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
    perform app.happened(v, 'partial', '{}', jsonb_build_object('by', v.respondent, 'form_id', v.form_id));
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

create or replace function app.inquira_plan_care() returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('inquira-care', '{}', date_trunc('hour', now()) + interval '1 hour 20 minutes', 'care ' || date_trunc('hour', now()))
$$;

create or replace function app.inquira_guard_form() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    new.user_id := auth.uid();
    new.status := 'draft';
    new.slug := null;
    new.published_at := null;
    new.closed_at := null;
    new.version_id := null;
  elsif (new.user_id, new.status, new.slug, new.published_at, new.closed_at, new.version_id)
    is distinct from (old.user_id, old.status, old.slug, old.published_at, old.closed_at, old.version_id)
  then
    raise exception 'A form is published and closed by its own commands.' using errcode = '42501';
  end if;
  return new;
end $$;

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
  return v_form;
end $$;

select app.offer('public.inquira_close(uuid)', 'authenticated');

create or replace function public.inquira_counts(p_workspace_id uuid)
returns table (form_id uuid, views bigint, responses bigint, partials bigint) language sql stable set search_path = '' as $$
  select f.id, coalesce(v.views, 0), coalesce(r.responses, 0), coalesce(r.partials, 0)
  from public.inquira_forms f
  left join (select v.form_id, sum(v.views)::bigint as views from public.inquira_form_views v group by 1) v on v.form_id = f.id
  left join (
    select r.form_id, count(*) filter (where not r.partial) as responses, count(*) filter (where r.partial) as partials
    from public.inquira_responses r where r.workspace_id = p_workspace_id group by 1) r on r.form_id = f.id
  where f.workspace_id = p_workspace_id
$$;

select app.offer('public.inquira_counts(uuid)', 'authenticated');

create or replace function public.inquira_days(p_workspace_id uuid)
returns table (day date, views bigint, responses bigint) language sql stable set search_path = '' as $$
  select d::date, coalesce((
      select sum(v.views) from public.inquira_form_views v join public.inquira_forms f on f.id = v.form_id
      where f.workspace_id = p_workspace_id and v.day = d::date), 0)::bigint, coalesce(r.count, 0)
  from (select app.workspace_day(p_workspace_id) as today, app.workspace_zone(p_workspace_id) as zone) t
  cross join generate_series(today - 29, today, interval '1 day') d
  left join lateral (
    select (submitted_at at time zone t.zone)::date as day, count(*) from public.inquira_responses
    where workspace_id = p_workspace_id and not partial and submitted_at > now() - interval '31 days' group by 1) r on r.day = d::date
  order by 1
$$;

select app.offer('public.inquira_days(uuid)', 'authenticated');

create or replace function public.inquira_count_answers(p_form_id uuid, p_question_id text)
returns table (version_id uuid, part text, value text, count bigint) language sql stable set search_path = '' as $$
  with given as materialized (
    select r.version_id, r.answers -> p_question_id as answer from public.inquira_responses r
    where r.form_id = p_form_id and not r.partial and r.answers ? p_question_id
  )
  select g.version_id, p.part, p.value, count(*) from given g cross join lateral (
    select n::text as part, item #>> '{}' as value from jsonb_array_elements(case jsonb_typeof(answer) when 'array' then answer else '[]' end) with ordinality e (item, n)
    union all select key, left(e.value #>> '{}', 200) from jsonb_each(case jsonb_typeof(answer) when 'object' then answer else '{}' end) e
    union all select null, left(answer #>> '{}', 200) where jsonb_typeof(answer) not in ('array', 'object')
  ) p group by 1, 2, 3 order by 4 desc, 1, 2, 3 limit 5000
$$;

select app.offer('public.inquira_count_answers(uuid,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger guard before insert or update on public.inquira_forms for each row
  when (current_user in ('anon', 'authenticated')) execute function app.inquira_guard_form();
select app.touches('public.inquira_forms'), app.touches('public.inquira_translations');
create trigger pass_on_forms after delete or update of role on public.workspace_members for each row execute function app.inquira_pass_on();
create trigger remove_files after delete on public.inquira_files referencing old table as gone
  for each statement execute function app.inquira_remove_files();

select app.lock_table('public.inquira_forms'), app.keep_in_workspace('public.inquira_forms');
create policy read on public.inquira_forms for select to authenticated
  using (workspace_id || ' ' || user_id = any ((select app.my_form_authors())::text[]));
create policy add on public.inquira_forms for insert to authenticated
  with check (user_id = (select auth.uid()) and workspace_id = any ((select app.my_workspaces('editor'))::uuid[]));
create policy change on public.inquira_forms for update to authenticated
  using (workspace_id || ' ' || user_id = any ((select app.my_form_authors('editor'))::text[]));
create policy remove on public.inquira_forms for delete to authenticated
  using (user_id = (select auth.uid()) and workspace_id = any ((select app.my_workspaces('editor'))::uuid[]));

select app.lock_table('public.inquira_members'), app.keep_in_workspace('public.inquira_members');
create policy read on public.inquira_members for select to authenticated
  using ((select auth.uid()) in (owner_id, user_id) and workspace_id = any ((select app.my_workspaces())::uuid[]));
create policy own on public.inquira_members to authenticated
  using (owner_id = (select auth.uid()) and workspace_id = any ((select app.my_workspaces('editor'))::uuid[]))
  with check (owner_id = (select auth.uid()) and exists (
    select from public.workspace_members m where m.workspace_id = inquira_members.workspace_id and m.user_id = inquira_members.user_id and m.role <> 'guest'));

select app.lock_table('public.inquira_trash');
create policy read on public.inquira_trash for select to authenticated using (form_id in (select id from public.inquira_forms));
create policy own on public.inquira_trash to authenticated
  using (deleted_by = (select auth.uid()))
  with check (deleted_by = (select auth.uid()) and form_id in (
    select id from public.inquira_forms where user_id = (select auth.uid()) and workspace_id = any ((select app.my_workspaces('editor'))::uuid[])));

select app.protect_on_form('public.inquira_versions', false), app.protect_on_form('public.inquira_responses', false),
  app.protect_on_form('public.inquira_files', false), app.protect_on_form('public.inquira_form_views', false),
  app.protect_on_form('public.inquira_form_languages'), app.protect_on_form('public.inquira_translations');
-- What people answered is read with these.
drop policy remove on public.inquira_versions;
drop policy remove on public.inquira_files;
drop policy remove on public.inquira_form_views;

select app.keep_list('public.inquira_forms', 'workspace_id');
select app.keep_history('public.inquira_forms', 'inquira/forms', 'form', 'title', 'forms/{id}');
select app.keep_history('public.inquira_responses', 'inquira', 'response', 'respondent', 'forms/{form_id}/responses');
select app.open_folder('inquira/answers', 'app.inquira_may_use_answers', 'viewer', 'viewer');
select app.offer_bucket('inquira-media', 'person', true);
select app.announce('public.inquira_forms', 'public.inquira_members', 'public.inquira_trash', 'public.inquira_responses',
  'public.inquira_form_languages', 'public.inquira_translations', 'public.inquira_versions');
select app.repeat_work('inquira-care', 'app.inquira_plan_care');
select app.inquira_plan_care();

-- What figures, settings and connections of the CRM need to know.

-- ---------------------------------------------------------------- days and currencies

-- Days and months of shared figures are the workspace's.
alter table public.workspaces add column if not exists timezone text not null default 'UTC';

alter table public.dealwright_sources add column currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$');
update public.dealwright_sources set currency = app.dealwright_currency(workspace_id);
-- A goal in dollars stays one when the workspace begins to count in yen.
update public.dealwright_settings s set value = (
  select coalesce(jsonb_agg(case jsonb_typeof(goal)
    when 'object' then jsonb_build_object('currency', app.dealwright_currency(s.workspace_id)) || goal else goal end), '[]')
  from jsonb_array_elements(s.value) goal)
where key = 'goals' and jsonb_typeof(value) = 'array';

-- ---------------------------------------------------------------- what can't be worked out later

alter table public.dealwright_deals
  -- Without the time in which it was closed.
  add column stage_entered_at timestamptz,
  -- Where it stood when it was won or lost.
  add column closed_stage_id uuid;
alter table public.dealwright_deals disable trigger user;
update public.dealwright_deals d set
  stage_entered_at = coalesce((
    select max(a.completed_at) from public.dealwright_activities a
    where a.deal_id = d.id and a.workspace_id = d.workspace_id and a.type = 'stage_change' and a.completed_at < coalesce(d.closed_at, 'infinity')
      - interval '2 seconds'), d.created_at),
  -- A win moves a deal to the last stage. Where it came from is in its history, if it ever moved.
  closed_stage_id = case when d.outcome <> 'open' then coalesce((
    select a.stage_id from public.dealwright_activities a join public.dealwright_stages s on s.id = a.stage_id and s.pipeline_id = d.pipeline_id
    where a.deal_id = d.id and a.workspace_id = d.workspace_id and a.type = 'stage_change' and a.completed_at < d.closed_at - interval '2 seconds'
    order by a.completed_at desc limit 1), d.stage_id) end;
alter table public.dealwright_deals enable trigger user;
-- A file brings the days on which its deals began; the function "complete" keeps everyone else to the truth.
drop trigger authorship on public.dealwright_deals;
create trigger authorship before insert or update on public.dealwright_deals for each row
  when (current_user in ('anon', 'authenticated') and not new.is_imported)
  execute function app.stamp_row('{created_at}', '{updated_at}');

-- Hidden with "reset all data".
alter table public.dealwright_activities add column deleted_at timestamptz;
create index on public.dealwright_activities (updated_at) where deleted_at is not null;

alter table public.dealwright_pipeline_snapshots
  add column currency text,
  -- What each month should bring, as it looked on that day.
  add column forecast jsonb not null default '[]';

-- ---------------------------------------------------------------- who did what

create table public.dealwright_audit_log (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  user_id uuid references auth.users (id) on delete set null,
  action text not null,
  entity_type text not null,
  entity_id text,
  entity_title text,
  details jsonb not null default '{}',
  created_at timestamptz not null default now()
);
create index on public.dealwright_audit_log (workspace_id, created_at desc);
select app.protect_workspace('public.dealwright_audit_log', 'editor');
select app.only_read('public.dealwright_audit_log');

-- ---------------------------------------------------------------- programs

create table public.dealwright_api_keys (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  -- The key's SHA-256 in hexadecimal; the key itself is kept nowhere.
  key_hash text not null unique check (key_hash ~ '^[0-9a-f]{64}$'),
  key_prefix text not null,
  -- The actions that it may ask for, or "form" alone: such a key stands open in a website's page.
  permissions jsonb not null default '[]' check (jsonb_typeof(permissions) = 'array'),
  -- The pipelines that it reaches; all of them where none is named.
  scopes text[] not null default '{}',
  rate_limit_per_min integer not null default 60 check (rate_limit_per_min between 1 and 6000),
  expires_at timestamptz,
  last_used_at timestamptz,
  minute timestamptz,
  calls integer not null default 0,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.dealwright_api_keys (workspace_id, created_at desc);
select app.protect_workspace('public.dealwright_api_keys', 'admin', 'admin');
select app.hide_columns('public.dealwright_api_keys', 'key_hash');
revoke insert, update on public.dealwright_api_keys from authenticated;
grant insert (workspace_id, name, key_hash, key_prefix, permissions, scopes, rate_limit_per_min, expires_at, created_by)
  on public.dealwright_api_keys to authenticated;

create table public.dealwright_api_logs (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  key_id uuid references public.dealwright_api_keys (id) on delete set null,
  action text not null default '',
  status_code integer not null,
  error text,
  duration_ms integer,
  created_at timestamptz not null default now()
);
create index on public.dealwright_api_logs (workspace_id, created_at desc);
select app.protect_workspace('public.dealwright_api_logs', 'admin', 'admin');
select app.only_read('public.dealwright_api_logs');

-- ---------------------------------------------------------------- other services

create table public.dealwright_integration_connections (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  provider text not null,
  status text not null default 'disconnected',
  -- Every member reads it: no place for keys.
  config jsonb not null default '{}',
  error_message text,
  last_sync_at timestamptz,
  updated_at timestamptz not null default now(),
  unique (workspace_id, provider)
);
select app.touches('public.dealwright_integration_connections');
select app.protect_workspace('public.dealwright_integration_connections', 'viewer', 'admin');

-- What somebody began at another service, until they are back from there. Only the backend works here.
create table public.account_sign_ins (
  -- Of the "state" that the service returns.
  digest text primary key,
  user_id uuid not null references auth.users (id) on delete cascade,
  workspace_id uuid references public.workspaces (id) on delete cascade,
  app text not null,
  provider text not null,
  verifier text not null,
  -- The address of the window that began.
  return_to text not null,
  expires_at timestamptz not null default now() + interval '15 minutes'
);
create index on public.account_sign_ins (expires_at);
select app.lock_table('public.account_sign_ins');
revoke all on public.account_sign_ins from authenticated;

-- Somebody's account at another service, for one app. Its tokens are the backend's.
create table public.connected_accounts (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  workspace_id uuid references public.workspaces (id) on delete cascade,
  app text not null,
  provider text not null,
  address text not null default '',
  name text not null default '',
  access_token text,
  refresh_token text,
  access_expires_at timestamptz,
  -- Why it has to be signed in anew.
  error text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique nulls not distinct (user_id, workspace_id, app, provider, address)
);
select app.touches('public.connected_accounts');
select app.protect_personal('public.connected_accounts');
revoke insert, update on public.connected_accounts from authenticated;
select app.hide_columns('public.connected_accounts', 'access_token', 'refresh_token');

-- A record here and what it is called elsewhere, with what the last import wrote in it.
create table public.dealwright_outside_records (
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  source text not null,
  kind text not null,
  outside_id text not null,
  record_id uuid not null,
  written jsonb not null default '{}',
  primary key (workspace_id, source, kind, outside_id)
);
create index on public.dealwright_outside_records (record_id);
select app.lock_table('public.dealwright_outside_records');
revoke all on public.dealwright_outside_records from authenticated;

create table public.dealwright_pipedrive (
  workspace_id uuid primary key references public.workspaces (id) on delete cascade,
  token text not null,
  company text not null default '',
  options jsonb not null default '{}',
  -- None while nothing runs.
  step text check (step in ('setup', 'stages', 'contacts', 'deals', 'complete')),
  -- Where in its step it stands.
  place text not null default '',
  sync_stats jsonb not null default '{}',
  error text,
  started_by uuid references auth.users (id) on delete set null,
  started_at timestamptz,
  finished_at timestamptz,
  updated_at timestamptz not null default now()
);
select app.touches('public.dealwright_pipedrive');
select app.protect_workspace('public.dealwright_pipedrive', 'admin', 'admin');
revoke insert, update on public.dealwright_pipedrive from authenticated;
select app.hide_columns('public.dealwright_pipedrive', 'token');

create table public.dealwright_import_log (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  action text not null,
  entity_type text not null,
  details text not null default '',
  pipedrive_id text,
  created_at timestamptz not null default clock_timestamp()
);
create index on public.dealwright_import_log (workspace_id, created_at desc);
select app.protect_workspace('public.dealwright_import_log', 'admin', 'admin');
select app.only_read('public.dealwright_import_log');

-- ---------------------------------------------------------------- a person's own calendar and address book

create table public.dealwright_outlook (
  user_id uuid not null references auth.users (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  account_id uuid not null references public.connected_accounts (id) on delete cascade,
  settings jsonb not null default '{}',
  auto_sync_interval text not null default 'manual' check (auto_sync_interval in ('manual', 'hourly', 'daily')),
  -- Of the last looks: events that changed on both sides, people who may be the same.
  calendar_result jsonb,
  contacts_result jsonb,
  updated_at timestamptz not null default now(),
  primary key (user_id, workspace_id)
);
create index on public.dealwright_outlook (account_id);
select app.touches('public.dealwright_outlook');
select app.protect_personal('public.dealwright_outlook');
select app.only_read('public.dealwright_outlook');

-- An event and its activity, with what both said when they last agreed.
create table public.dealwright_outlook_events (
  user_id uuid not null references auth.users (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  event_id text not null,
  activity_id uuid not null,
  agreed jsonb not null,
  primary key (user_id, workspace_id, event_id)
);
create index on public.dealwright_outlook_events (activity_id);
select app.lock_table('public.dealwright_outlook_events');
revoke all on public.dealwright_outlook_events from authenticated;

create table public.dealwright_outlook_runs (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  sync_type text not null,
  direction text not null default 'both',
  status text not null default 'running',
  events_created integer not null default 0,
  events_updated integer not null default 0,
  events_skipped integer not null default 0,
  conflicts_found integer not null default 0,
  error_message text,
  completed_at timestamptz,
  created_at timestamptz not null default now()
);
create index on public.dealwright_outlook_runs (user_id, workspace_id, created_at desc);
select app.protect_personal('public.dealwright_outlook_runs');
select app.only_read('public.dealwright_outlook_runs');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function dealwright_daily(uuid);

create or replace function app.dealwright_complete_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_was constant text := case when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_stage public.dealwright_stages;
begin
  if tg_op = 'INSERT' then
    -- A file brings its own days; what somebody adds begins now.
    if new.is_imported then
      new.created_at := least(new.created_at, new.closed_at, now());
    elsif auth.uid() is not null then
      new.created_at := now();
    end if;
    new.stage_entered_at := least(greatest(coalesce(case when new.is_imported then new.stage_entered_at end, new.created_at), new.created_at), now());
  elsif not app.dealwright_is_quiet() then
    new.created_at := old.created_at;
    new.stage_entered_at := old.stage_entered_at;
    new.closed_stage_id := old.closed_stage_id;
    if old.outcome = 'open' and new.outcome = 'open' and new.stage_id <> old.stage_id then new.stage_entered_at := now(); end if;
  end if;
  if v_was <> 'open' and new.outcome = 'open' then
    -- Back to where it was closed, unless somebody chose another stage. The time between doesn't count.
    if new.stage_id = old.stage_id and exists (
      select from public.dealwright_stages where id = old.closed_stage_id and pipeline_id = new.pipeline_id)
    then
      new.stage_id := old.closed_stage_id;
    end if;
    new.stage_entered_at := case when new.stage_id = old.closed_stage_id
      then least(old.stage_entered_at + greatest(now() - old.closed_at, '0'), now()) else now() end;
    new.closed_stage_id := null;
  elsif v_was = 'open' and new.outcome <> 'open' then
    new.closed_stage_id := case when tg_op = 'UPDATE' then old.stage_id else coalesce(new.closed_stage_id, new.stage_id) end;
  end if;

  if tg_op = 'INSERT' or new.stage_id <> old.stage_id or new.pipeline_id <> old.pipeline_id then
    select * into v_stage from public.dealwright_stages where id = new.stage_id and workspace_id = new.workspace_id;
    if v_stage.id is null then
      raise exception 'This stage is no longer there. Choose another one.' using errcode = 'PT422';
    end if;
    new.pipeline_id := v_stage.pipeline_id;
  end if;
  if new.contact_id is not null and (tg_op = 'INSERT' or new.contact_id is distinct from old.contact_id) then
    new.contact_id := app.dealwright_current('public.dealwright_contacts', new.contact_id, new.workspace_id);
  end if;

  if new.outcome <> v_was then
    if new.outcome = 'open' then
      new.closed_at := null;
      new.outcome_reason := null;
    else
      new.closed_at := coalesce(new.closed_at, now());
      if not (tg_op = 'INSERT' and new.is_imported) then
        new.probability := case new.outcome when 'won' then 100 else 0 end;
        if new.outcome = 'won' then
          select id into new.stage_id from public.dealwright_stages where pipeline_id = new.pipeline_id order by position desc, id desc limit 1;
        end if;
      end if;
    end if;
  end if;
  if new.outcome = 'open' then
    new.closed_rate := null;
    new.closed_currency := null;
  elsif new.outcome <> v_was or new.currency <> old.currency or new.closed_at is distinct from old.closed_at then
    new.closed_currency := app.dealwright_currency(new.workspace_id);
    new.closed_rate := app.dealwright_rate(new.workspace_id, new.currency, new.closed_currency, app.dealwright_day(new.workspace_id, new.closed_at));
  else
    new.closed_currency := old.closed_currency;
    new.closed_rate := old.closed_rate;
  end if;
  return new;
end $$;

create or replace function app.dealwright_take(p_workspace_id uuid, p_source text, p_kind text, p_rows jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_table constant text := 'public.dealwright_' || case p_kind when 'activity' then 'activities' else p_kind || 's' end;
  v_row jsonb;
  v_values jsonb;
  v_link public.dealwright_outside_records;
  v_now jsonb;
  v_typed jsonb;
  v_change jsonb;
  v_columns text;
  v_title text;
  v_counts jsonb := '{"created": 0, "updated": 0, "errors": 0}';
  v_action text;
  v_reason text;
begin
  for v_row in select * from jsonb_array_elements(p_rows) loop
    v_values := v_row -> 'values';
    v_title := coalesce(v_values ->> 'title', nullif(v_values ->> 'name', ''), v_values ->> 'email', '');
    v_action := null;
    v_now := null;
    begin
      select * into v_link from public.dealwright_outside_records
      where workspace_id = p_workspace_id and source = p_source and kind = p_kind and outside_id = v_row ->> 'id' for update;
      if v_link.record_id is null then
        -- Somebody entered it here by hand already: only what is empty there is filled.
        select id into v_link.record_id from public.dealwright_contacts
        where p_kind = 'contact' and workspace_id = p_workspace_id and deleted_at is null and email <> '' and lower(email) = lower(v_values ->> 'email')
        union all select id from public.dealwright_pipelines
        where p_kind = 'pipeline' and workspace_id = p_workspace_id and lower(name) = lower(v_values ->> 'name')
        union all select id from public.dealwright_stages
        where p_kind = 'stage' and pipeline_id::text = v_values ->> 'pipeline_id' and lower(name) = lower(v_values ->> 'name') limit 1;
        if v_link.record_id is null then
          v_link.record_id := gen_random_uuid();
          v_values := v_values || jsonb_build_object('id', v_link.record_id, 'workspace_id', p_workspace_id);
          select string_agg(quote_ident(key), ', ') into v_columns from jsonb_object_keys(v_values) key;
          execute format('insert into %1$s (%2$s) select %2$s from jsonb_populate_record(null::%1$s, $1)', v_table, v_columns) using v_values;
          v_action := 'created';
          v_link.written := v_row -> 'values';
        else
          execute format('select to_jsonb(r) from %s r where id = $1', v_table) into v_now using v_link.record_id;
          select coalesce(jsonb_object_agg(key, v_now -> key), '{}') into v_link.written from jsonb_object_keys(v_values) key
          where coalesce(v_now ->> key, '') = '';
        end if;
        insert into public.dealwright_outside_records (workspace_id, source, kind, outside_id, record_id, written)
        values (p_workspace_id, p_source, p_kind, v_row ->> 'id', v_link.record_id, v_link.written);
      end if;

      if v_action is null then
        execute format('select to_jsonb(r) from %s r where id = $1 and workspace_id = $2', v_table) into v_now using v_link.record_id, p_workspace_id;
        if v_now is not null and v_now ->> 'deleted_at' is null then
          execute format('select to_jsonb(jsonb_populate_record(null::%s, $1))', v_table) into v_typed using v_link.written;
          select jsonb_object_agg(key, value), string_agg(quote_ident(key), ', ') into v_change, v_columns from jsonb_each(v_values)
          where v_link.written ? key and value <> v_link.written -> key and v_now -> key = v_typed -> key;
          if v_change is not null then
            execute format('update %1$s set (%2$s) = (select %2$s from jsonb_populate_record(null::%1$s, $1)) where id = $2', v_table, v_columns)
            using v_change, v_link.record_id;
            update public.dealwright_outside_records set written = written || v_change
            where workspace_id = p_workspace_id and source = p_source and kind = p_kind and outside_id = v_row ->> 'id';
            v_action := 'updated';
          end if;
        end if;
      end if;
      v_reason := null;
    exception when others then
      -- One record that can't be stored holds up none of the others, and is named.
      v_action := 'error';
      v_reason := sqlerrm;
    end;
    if v_action is not null then
      v_counts := jsonb_set(v_counts, array[case v_action when 'error' then 'errors' else v_action end],
        to_jsonb((v_counts ->> case v_action when 'error' then 'errors' else v_action end)::int + 1));
      insert into public.dealwright_import_log (workspace_id, action, entity_type, details, pipedrive_id)
      values (p_workspace_id, v_action, p_kind, left(concat_ws(': ', nullif(v_title, ''), v_reason), 500), v_row ->> 'id');
    end if;
  end loop;
  return v_counts;
end $$;

create or replace function public.dealwright_start_pipedrive(p_workspace_id uuid, p_options jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v_import public.dealwright_pipedrive;
begin
  perform app.dealwright_require(p_workspace_id, 'admin');
  select * into v_import from public.dealwright_pipedrive where workspace_id = p_workspace_id for update;
  if v_import.workspace_id is null then raise exception 'Pipedrive isn’t connected yet.' using errcode = 'PT422'; end if;
  if v_import.step is null then
    delete from public.dealwright_import_log where workspace_id = p_workspace_id;
    update public.dealwright_pipedrive set step = 'setup', place = '', sync_stats = '{}', error = null, options = p_options,
      started_by = auth.uid(), started_at = now(), finished_at = null where workspace_id = p_workspace_id;
    perform app.dealwright_note(p_workspace_id, 'imported', 'pipeline', null, v_import.company || ' in Pipedrive');
  elsif v_import.error is null and v_import.updated_at > now() - interval '1 minute' then
    raise exception 'The import is running already.' using errcode = 'PT409';
  else
    -- It goes on where it was stopped.
    update public.dealwright_pipedrive set error = null where workspace_id = p_workspace_id;
  end if;
  perform public.schedule_work('dealwright-pipedrive', jsonb_build_object('workspace_id', p_workspace_id, 'lane', p_workspace_id));
end $$;

select app.offer('public.dealwright_start_pipedrive(uuid,jsonb)', 'authenticated');

create or replace function public.dealwright_connect_pipedrive(p_workspace_id uuid, p_token text, p_company text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.dealwright_pipedrive as p (workspace_id, token, company) values (p_workspace_id, p_token, p_company)
  on conflict (workspace_id) do update set token = excluded.token, company = excluded.company, error = null,
    step = case when p.company = excluded.company then p.step end;
  insert into public.dealwright_integration_connections (workspace_id, provider, status, config, last_sync_at)
  values (p_workspace_id, 'pipedrive', 'connected', jsonb_build_object('company', p_company), null)
  on conflict (workspace_id, provider) do update set status = excluded.status, config = excluded.config, error_message = null;
end $$;

select app.offer('public.dealwright_connect_pipedrive(uuid,text,text)', 'service_role');

create or replace function public.dealwright_step_pipedrive(p_workspace_id uuid, p_stood_at text, p_kind text, p_rows jsonb, p_next jsonb) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_import public.dealwright_pipedrive;
  v_counts jsonb := '{}';
  v_stats jsonb;
  v_noun constant text := case p_kind when 'activity' then 'activities' else p_kind || 's' end;
begin
  select * into v_import from public.dealwright_pipedrive where workspace_id = p_workspace_id for update;
  if v_import.step is null or v_import.step || ' ' || v_import.place <> p_stood_at then return false; end if;
  v_stats := v_import.sync_stats;
  if p_kind is not null then
    perform set_config('app.is_quiet', 'on', true);
    v_counts := app.dealwright_take(p_workspace_id, 'pipedrive', p_kind, p_rows);
    perform set_config('app.is_quiet', '', true);
    v_stats := v_stats || jsonb_build_object(
      v_noun || '_processed', coalesce((v_stats ->> (v_noun || '_processed'))::int, 0) + jsonb_array_length(p_rows),
      v_noun || '_created', coalesce((v_stats ->> (v_noun || '_created'))::int, 0) + (v_counts ->> 'created')::int,
      v_noun || '_updated', coalesce((v_stats ->> (v_noun || '_updated'))::int, 0) + (v_counts ->> 'updated')::int,
      'errors', coalesce((v_stats ->> 'errors')::int, 0) + (v_counts ->> 'errors')::int);
    if p_kind = 'stage' then v_stats := v_stats || jsonb_build_object('stages_imported', v_stats -> 'stages_processed'); end if;
  end if;
  update public.dealwright_pipedrive set step = p_next ->> 'step', place = coalesce(p_next ->> 'place', ''),
    sync_stats = v_stats || coalesce(p_next -> 'stats', '{}'), error = null,
    finished_at = case when p_next ->> 'step' is null then now() end
  where workspace_id = p_workspace_id;
  update public.dealwright_integration_connections set last_sync_at = now(), error_message = null,
    status = case when p_next ->> 'step' is null then 'connected' else 'syncing' end
  where workspace_id = p_workspace_id and provider = 'pipedrive';
  if p_next ->> 'step' is null then
    perform app.dealwright_notify(v_import.started_by, p_workspace_id, 'import', 'The import from Pipedrive is done',
      format('%s deals and %s contacts are new', coalesce(v_stats ->> 'deals_created', '0'), coalesce(v_stats ->> 'contacts_created', '0')), null);
  end if;
  return true;
end $$;

select app.offer('public.dealwright_step_pipedrive(uuid,text,text,jsonb,jsonb)', 'service_role');

create or replace function public.dealwright_known_people(p_workspace_id uuid, p_emails text[]) returns table (email text, contact_id uuid, deal_id uuid)
language sql stable security definer set search_path = '' as $$
  select distinct on (lower(c.email)) lower(c.email), c.id, (
    select d.id from public.dealwright_deals d
    where d.workspace_id = p_workspace_id and d.contact_id = c.id and d.deleted_at is null
    order by d.outcome = 'open' desc, d.updated_at desc limit 1)
  from public.dealwright_contacts c
  where c.workspace_id = p_workspace_id and c.deleted_at is null and lower(c.email) = any (p_emails) order by lower(c.email), c.created_at
$$;

select app.offer('public.dealwright_known_people(uuid,text[])', 'service_role');

create or replace function public.dealwright_settle_outlook(p_user_id uuid, p_workspace_id uuid, p_changes jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  v_id uuid;
begin
  for v in select * from jsonb_array_elements(p_changes) loop
    v_id := (v ->> 'activity_id')::uuid;
    if v ? 'values' then
      insert into public.dealwright_activities (id, workspace_id, deal_id, type, title, description, scheduled_at, completed_at, created_by)
      values (v_id, p_workspace_id, (v #>> '{values,deal_id}')::uuid, 'meeting', left(v #>> '{values,title}', 1000), coalesce(v #>> '{values,description}', ''),
        (v #>> '{values,scheduled_at}')::timestamptz, (v #>> '{values,completed_at}')::timestamptz, p_user_id)
      on conflict (id) do update set title = excluded.title, description = excluded.description, scheduled_at = excluded.scheduled_at
      where dealwright_activities.workspace_id = p_workspace_id;
    end if;
    if v -> 'is_gone' = 'true' then
      delete from public.dealwright_outlook_events where user_id = p_user_id and workspace_id = p_workspace_id and event_id = v ->> 'event_id';
      if v -> 'removes' = 'true' then
        delete from public.dealwright_activities where id = v_id and workspace_id = p_workspace_id and completed_at is null;
      end if;
    else
      insert into public.dealwright_outlook_events (user_id, workspace_id, event_id, activity_id, agreed)
      values (p_user_id, p_workspace_id, v ->> 'event_id', v_id, v -> 'agreed')
      on conflict (user_id, workspace_id, event_id) do update set agreed = excluded.agreed;
    end if;
  end loop;
end $$;

select app.offer('public.dealwright_settle_outlook(uuid,uuid,jsonb)', 'service_role');

create or replace function public.dealwright_unsynced_meetings(p_user_id uuid, p_workspace_id uuid, p_until timestamptz) returns setof public.dealwright_activities
language sql stable security definer set search_path = '' as $$
  select a.* from public.dealwright_activities a
  where a.workspace_id = p_workspace_id and a.created_by = p_user_id and a.type = 'meeting' and a.completed_at is null and a.deleted_at is null
    and a.scheduled_at between now() and p_until
    and not exists (select from public.dealwright_outlook_events e where e.activity_id = a.id and e.user_id = p_user_id)
  order by a.scheduled_at limit 100
$$;

select app.offer('public.dealwright_unsynced_meetings(uuid,uuid,timestamp with time zone)', 'service_role');

create or replace function public.dealwright_merge_pipelines(p_target_id uuid, p_source_id uuid, p_stages jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace_id uuid;
  v record;
begin
  select workspace_id into v_workspace_id from public.dealwright_pipelines where id = p_source_id for update;
  perform app.dealwright_require(v_workspace_id, 'admin');
  if p_target_id = p_source_id or not exists (select from public.dealwright_pipelines where id = p_target_id and workspace_id = v_workspace_id) then
    raise exception 'Choose another pipeline of this workspace.' using errcode = 'PT422';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  for v in
    select s.id as source, t.id as target from public.dealwright_stages s
    join public.dealwright_stages t on t.id::text = p_stages ->> s.id::text and t.pipeline_id = p_target_id
    where s.pipeline_id = p_source_id
  loop
    perform app.dealwright_replace_stage(v_workspace_id, v.source, v.target);
  end loop;
  if exists (select from public.dealwright_deals where pipeline_id = p_source_id and deleted_at is null) then
    raise exception 'A stage that holds deals has no place in the other pipeline yet. Choose one for each.' using errcode = 'PT422';
  end if;
  delete from public.dealwright_deals where pipeline_id = p_source_id;
  delete from public.dealwright_pipelines where id = p_source_id;
  perform set_config('app.is_quiet', '', true);
end $$;

select app.offer('public.dealwright_merge_pipelines(uuid,uuid,jsonb)', 'authenticated');

create or replace function public.dealwright_close_forgotten(p_workspace_id uuid, p_deal_ids uuid[], p_reason text) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  perform app.dealwright_require(p_workspace_id, 'editor');
  perform set_config('app.is_quiet', 'on', true);
  update public.dealwright_deals set outcome = 'lost', outcome_reason = nullif(trim(p_reason), ''), closed_at = now()
  where workspace_id = p_workspace_id and id = any (p_deal_ids) and outcome = 'open' and deleted_at is null;
  get diagnostics v_count = row_count;
  update public.dealwright_runs set status = 'ended' where workspace_id = p_workspace_id and deal_id = any (p_deal_ids) and status = 'active';
  perform set_config('app.is_quiet', '', true);
  return v_count;
end $$;

select app.offer('public.dealwright_close_forgotten(uuid,uuid[],text)', 'authenticated');

create or replace function app.dealwright_replace_stage(p_workspace_id uuid, p_source_id uuid, p_target_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.dealwright_deals set stage_id = p_target_id, pipeline_id = (select pipeline_id from public.dealwright_stages where id = p_target_id)
  where stage_id = p_source_id;
  update public.dealwright_deals set closed_stage_id = p_target_id where workspace_id = p_workspace_id and closed_stage_id = p_source_id;
  update public.dealwright_activities set stage_id = p_target_id where workspace_id = p_workspace_id and stage_id = p_source_id;
  update public.dealwright_stage_triggers set stage_id = p_target_id where stage_id = p_source_id;
  update public.dealwright_outside_records set record_id = p_target_id where workspace_id = p_workspace_id and record_id = p_source_id;
  update public.dealwright_settings set value = replace(value::text, p_source_id::text, p_target_id::text)::jsonb
  where workspace_id = p_workspace_id and strpos(value::text, p_source_id::text) > 0;
$$;

create or replace function public.dealwright_delete_stage(p_stage_id uuid, p_target_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_stage public.dealwright_stages;
begin
  select * into v_stage from public.dealwright_stages where id = p_stage_id for update;
  perform app.dealwright_require(v_stage.workspace_id, 'admin');
  if not exists (select from public.dealwright_stages where id = p_target_id and pipeline_id = v_stage.pipeline_id and id <> p_stage_id) then
    raise exception 'Choose another stage of this pipeline for its deals.' using errcode = 'PT422';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  perform app.dealwright_replace_stage(v_stage.workspace_id, p_stage_id, p_target_id);
  delete from public.dealwright_stages where id = p_stage_id;
  perform set_config('app.is_quiet', '', true);
end $$;

select app.offer('public.dealwright_delete_stage(uuid,uuid)', 'authenticated');

create or replace function public.dealwright_order_stages(p_pipeline_id uuid, p_stage_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_require((select workspace_id from public.dealwright_pipelines where id = p_pipeline_id for update), 'admin');
  -- One that a colleague added meanwhile comes last.
  update public.dealwright_stages s set position = n.position
  from (select id, row_number() over (order by array_position(p_stage_ids, id) nulls last, position, id) - 1 as position
    from public.dealwright_stages where pipeline_id = p_pipeline_id) n
  where s.id = n.id and s.position <> n.position;
end $$;

select app.offer('public.dealwright_order_stages(uuid,uuid[])', 'authenticated');

create or replace function app.dealwright_zone(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select timezone from public.workspaces where id = p_workspace_id
$$;

create or replace function app.dealwright_day(p_workspace_id uuid, p_at timestamptz default now()) returns date
language sql stable security definer set search_path = '' as $$
  select (p_at at time zone coalesce(app.dealwright_zone(p_workspace_id), 'UTC'))::date
$$;

create or replace function app.dealwright_currencies(p_workspace_id uuid) returns text[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(currency), '{}') from (
    select currency from public.dealwright_deals where workspace_id = p_workspace_id
    union select currency from public.dealwright_sources where workspace_id = p_workspace_id
    union select goal ->> 'currency' from public.dealwright_settings, jsonb_array_elements(app.list(value)) goal
    where workspace_id = p_workspace_id and key = 'goals') used
  where currency ~ '^[A-Z]{3}$'
$$;

create or replace function public.dealwright_rates(p_workspace_id uuid) returns table (currency text, rate numeric)
language plpgsql security definer set search_path = '' as $$
declare
  v_base constant text := app.dealwright_currency(p_workspace_id);
  v_used text[];
begin
  perform app.dealwright_require(p_workspace_id, 'viewer');
  v_used := app.dealwright_currencies(p_workspace_id);
  if v_used <> '{}' and not v_used <@ array[v_base] then
    perform public.schedule_work('dealwright-rates', jsonb_build_object('currency', v_base, 'used', v_used),
      now(), p_workspace_id || ' ' || v_base || ' ' || (now() at time zone 'UTC')::date);
  end if;
  return query select known.code, known.value from (
    select code, app.dealwright_rate(p_workspace_id, code, v_base, current_date) as value from unnest(v_used) code) known
  where known.value is not null;
end $$;

select app.offer('public.dealwright_rates(uuid)', 'authenticated');

create or replace function app.dealwright_snapshot_of(p_pipeline_id uuid) returns void
language sql security definer set search_path = '' as $$
  with deal as (
    select d.stage_id, d.outcome, d.probability, d.expected_close_date, d.value * coalesce(
      case when d.closed_currency = app.dealwright_currency(d.workspace_id) then d.closed_rate end, r.rate, 0) as value
    from public.dealwright_deals d
    left join lateral (select app.dealwright_rate(d.workspace_id, d.currency, app.dealwright_currency(d.workspace_id), current_date) as rate) r on true
    where d.pipeline_id = p_pipeline_id and d.deleted_at is null
  )
  insert into public.dealwright_pipeline_snapshots (workspace_id, pipeline_id, snapshot_date, currency, forecast, stage_data, total_deals,
    total_value, weighted_value, open_deals, won_deals, lost_deals, won_value, win_rate)
  select p.workspace_id, p.id, app.dealwright_day(p.workspace_id), app.dealwright_currency(p.workspace_id), (
      select coalesce(jsonb_agg(jsonb_build_object('month', month, 'expected', expected) order by month), '[]') from (
        select to_char(expected_close_date, 'YYYY-MM') as month, sum(value * probability / 100) as expected from deal
        where expected_close_date >= date_trunc('month', app.dealwright_day(p.workspace_id)::timestamp)
          and expected_close_date < date_trunc('month', app.dealwright_day(p.workspace_id)::timestamp) + interval '12 months'
        group by 1) m), (
      select coalesce(jsonb_agg(jsonb_build_object('stageId', s.id, 'dealCount', f.count, 'value', f.value) order by s.position), '[]')
      from public.dealwright_stages s cross join lateral (
        select count(*) as count, coalesce(sum(value), 0) as value from deal where stage_id = s.id and outcome = 'open') f
      where s.pipeline_id = p.id),
    t.total, t.value, t.weighted, t.open, t.won, t.lost, t.won_value, coalesce(round(t.won * 100.0 / nullif(t.won + t.lost, 0)), 0)
  from public.dealwright_pipelines p cross join (
    select count(*) as total, coalesce(sum(value) filter (where outcome = 'open'), 0) as value,
      coalesce(sum(value * probability / 100) filter (where outcome = 'open'), 0) as weighted,
      count(*) filter (where outcome = 'open') as open, count(*) filter (where outcome = 'won') as won,
      count(*) filter (where outcome = 'lost') as lost, coalesce(sum(value) filter (where outcome = 'won'), 0) as won_value
    from deal) t
  where p.id = p_pipeline_id
  on conflict (pipeline_id, snapshot_date) do update set currency = excluded.currency, forecast = excluded.forecast, stage_data = excluded.stage_data, total_deals = excluded.total_deals,
    total_value = excluded.total_value, weighted_value = excluded.weighted_value, open_deals = excluded.open_deals,
    won_deals = excluded.won_deals, lost_deals = excluded.lost_deals, won_value = excluded.won_value, win_rate = excluded.win_rate
$$;

create or replace function public.dealwright_forecasts(p_pipeline_id uuid) returns table (month text, expected numeric)
language plpgsql security definer set search_path = '' as $$
declare v_workspace_id constant uuid := (select p.workspace_id from public.dealwright_pipelines p where p.id = p_pipeline_id);
begin
  perform app.dealwright_require(v_workspace_id, 'viewer');
  return query select distinct on (f.month) f.month,
    f.expected * app.dealwright_rate(v_workspace_id, s.currency, app.dealwright_currency(v_workspace_id), s.snapshot_date)
  from public.dealwright_pipeline_snapshots s cross join jsonb_to_recordset(s.forecast) f (month text, expected numeric)
  where s.pipeline_id = p_pipeline_id and s.snapshot_date between (f.month || '-01')::date - 7 and (f.month || '-01')::date + 6
    and s.snapshot_date > current_date - 400
  order by f.month, abs(s.snapshot_date - (f.month || '-01')::date), s.snapshot_date;
end $$;

select app.offer('public.dealwright_forecasts(uuid)', 'authenticated');

create or replace function app.dealwright_plan_day(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.dealwright_day(p_workspace_id);
  v_due constant timestamptz := (v_today + 1 + time '05:00') at time zone coalesce(app.dealwright_zone(p_workspace_id), 'UTC');
begin
  perform public.schedule_work('dealwright-daily', jsonb_build_object('workspace_id', p_workspace_id, 'since', v_today), v_due,
    p_workspace_id || ' ' || extract(epoch from v_due)::bigint);
end $$;

create or replace function public.dealwright_daily(p_workspace_id uuid, p_since date default null) returns uuid[]
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return '{}'; end if;
  perform app.dealwright_remind(p_workspace_id, coalesce(p_since, app.dealwright_day(p_workspace_id) - 1));
  perform app.dealwright_snapshot_of(id) from public.dealwright_pipelines where workspace_id = p_workspace_id;
  delete from public.dealwright_deals where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '1 day' else interval '90 days' end;
  delete from public.dealwright_contacts where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '1 day' else interval '90 days' end;
  delete from public.dealwright_activities where workspace_id = p_workspace_id and deleted_at is not null and updated_at < now() - interval '1 day';
  delete from public.dealwright_api_logs where workspace_id = p_workspace_id and created_at < now() - interval '90 days';
  delete from public.dealwright_notifications where workspace_id = p_workspace_id and created_at < now() - interval '90 days';
  perform app.dealwright_plan_day(p_workspace_id);
  return array(
    select p.user_id from public.dealwright_notification_prefs p
    join public.workspace_members m using (user_id, workspace_id)
    where p.workspace_id = p_workspace_id and p.email_digest
      and (p.digest_frequency = 'daily' or extract(isodow from app.dealwright_day(p_workspace_id)) = 1));
end $$;

select app.offer('public.dealwright_daily(uuid,date)', 'service_role');

create or replace function public.dealwright_digest(p_workspace_id uuid, p_user_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  with own as (
    select * from public.dealwright_deals
    where workspace_id = p_workspace_id and owner_id = p_user_id and outcome = 'open' and deleted_at is null
  )
  select jsonb_build_object(
    'closing', (select coalesce(jsonb_agg(jsonb_build_object('title', title, 'day', expected_close_date) order by expected_close_date), '[]')
      from (select * from own where expected_close_date <= current_date + 7 order by expected_close_date limit 20) d),
    'due', (select coalesce(jsonb_agg(jsonb_build_object('title', title, 'day', scheduled_at::date) order by scheduled_at), '[]')
      from (select a.* from public.dealwright_activities a join own on own.id = a.deal_id and own.workspace_id = a.workspace_id
        where a.completed_at is null and a.deleted_at is null and a.scheduled_at < current_date + 1 and a.type <> 'stage_change' order by a.scheduled_at limit 20) a))
$$;

select app.offer('public.dealwright_digest(uuid,uuid)', 'service_role');

create or replace function public.use_dealwright_key(p_digest text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_key public.dealwright_api_keys;
begin
  update public.dealwright_api_keys set
    last_used_at = now(), minute = date_trunc('minute', now()),
    calls = case when minute = date_trunc('minute', now()) then calls + 1 else 1 end
  where key_hash = p_digest and coalesce(expires_at > now(), true) returning * into v_key;
  if v_key.id is null then return null; end if;
  return jsonb_build_object('id', v_key.id, 'workspace_id', v_key.workspace_id, 'permissions', v_key.permissions,
    'is_over', v_key.calls > v_key.rate_limit_per_min);
end $$;

select app.offer('public.use_dealwright_key(text)', 'service_role');

create or replace function app.dealwright_wanted_stage(p_key public.dealwright_api_keys, p_body jsonb) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare v_id uuid;
begin
  select s.id into v_id from public.dealwright_stages s join public.dealwright_pipelines p on p.id = s.pipeline_id
  where p.workspace_id = p_key.workspace_id and (p_key.scopes = '{}' or p.id::text = any (p_key.scopes))
    and (p_body ->> 'pipeline_id' is null or p.id::text = p_body ->> 'pipeline_id')
    and (p_body ->> 'stage_id' is null or s.id::text = p_body ->> 'stage_id')
  order by p.position, p.created_at, p.id, s.position, s.id limit 1;
  if v_id is null then raise exception 'This key opens no such pipeline or stage.' using errcode = 'PT404'; end if;
  return v_id;
end $$;

create or replace function public.dealwright_act(p_key_id uuid, p_action text, p_body jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_key public.dealwright_api_keys;
  v_deal public.dealwright_deals;
  v_contact public.dealwright_contacts;
  v_stage_id uuid;
  v_owner_id uuid;
  v_at timestamptz;
  v_id uuid;
begin
  select * into v_key from public.dealwright_api_keys where id = p_key_id;
  -- Whoever made the key answers for what comes through it, as long as they are here.
  select user_id into v_owner_id from public.workspace_members where workspace_id = v_key.workspace_id and user_id = v_key.created_by;

  if p_body ? 'deal_id' then
    select * into v_deal from public.dealwright_deals
    where id = app.dealwright_current('public.dealwright_deals', (p_body ->> 'deal_id')::uuid, v_key.workspace_id)
      and workspace_id = v_key.workspace_id and deleted_at is null and (v_key.scopes = '{}' or pipeline_id::text = any (v_key.scopes)) for update;
    if v_deal.id is null then raise exception 'This key opens no such deal.' using errcode = 'PT404'; end if;
  end if;

  case p_action
    when 'create_deal' then
      v_stage_id := app.dealwright_wanted_stage(v_key, p_body);
      select * into v_contact from public.dealwright_contacts
      where workspace_id = v_key.workspace_id and deleted_at is null and email <> '' and lower(email) = lower(trim(p_body ->> 'contact_email'))
      order by created_at limit 1;
      insert into public.dealwright_deals (workspace_id, pipeline_id, stage_id, title, value, currency, priority, owner_id, contact_id, contact_name,
        contact_email, company_name, company_id, expected_close_date, notes, source_id, position)
      select v_key.workspace_id, s.pipeline_id, s.id, p_body ->> 'title', coalesce((p_body ->> 'value')::numeric, 0),
        app.dealwright_currency(v_key.workspace_id), coalesce(p_body ->> 'priority', 'medium'), v_owner_id, v_contact.id,
        coalesce(p_body ->> 'contact_name', v_contact.name), coalesce(p_body ->> 'contact_email', v_contact.email),
        coalesce(p_body ->> 'company_name', v_contact.company), coalesce(p_body ->> 'company_id', v_contact.company_id),
        (p_body ->> 'expected_close_date')::date, p_body ->> 'notes',
        (select id from public.dealwright_sources where workspace_id = v_key.workspace_id and lower(name) = lower(trim(p_body ->> 'source')) limit 1),
        (select coalesce(max(position), 0) + 1 from public.dealwright_deals where stage_id = s.id)
      from public.dealwright_stages s where s.id = v_stage_id
      returning * into v_deal;
    when 'update_deal' then
      update public.dealwright_deals set
        title = coalesce(p_body ->> 'title', title), value = coalesce((p_body ->> 'value')::numeric, value),
        priority = coalesce(p_body ->> 'priority', priority), outcome = coalesce(p_body ->> 'outcome', outcome),
        notes = case when p_body ? 'notes' then p_body ->> 'notes' else notes end
      where id = v_deal.id returning * into v_deal;
    when 'move_deal_stage' then
      v_stage_id := app.dealwright_wanted_stage(v_key, p_body);
      update public.dealwright_deals set stage_id = v_stage_id where id = v_deal.id and stage_id <> v_stage_id;
      select * into v_deal from public.dealwright_deals where id = v_deal.id;
    when 'create_contact' then
      insert into public.dealwright_contacts (workspace_id, name, email, phone, company, company_id)
      values (v_key.workspace_id, p_body ->> 'name', coalesce(trim(p_body ->> 'email'), ''), coalesce(p_body ->> 'phone', ''),
        coalesce(p_body ->> 'company', ''), p_body ->> 'company_id') returning id into v_id;
      return jsonb_build_object('contact_id', v_id);
    when 'log_activity' then
      v_at := coalesce((p_body ->> 'scheduled_at')::timestamptz, now());
      insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, scheduled_at, completed_at, created_by)
      values (v_key.workspace_id, v_deal.id, coalesce(p_body ->> 'type', 'note'), p_body ->> 'title', coalesce(p_body ->> 'description', ''),
        v_at, case when v_at <= now() then v_at end, v_owner_id) returning id into v_id;
      return jsonb_build_object('activity_id', v_id, 'deal_id', v_deal.id);
  end case;
  return jsonb_build_object('deal_id', v_deal.id, 'pipeline_id', v_deal.pipeline_id, 'stage_id', v_deal.stage_id, 'outcome', v_deal.outcome);
end $$;

select app.offer('public.dealwright_act(uuid,text,jsonb)', 'service_role');

create or replace function public.dealwright_take_lead(p_key_id uuid, p_lead jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_workspace_id constant uuid := (select workspace_id from public.dealwright_api_keys where id = p_key_id);
begin
  if not exists (select from public.dealwright_contacts
    where workspace_id = v_workspace_id and deleted_at is null and email <> '' and lower(email) = lower(trim(p_lead ->> 'contact_email')))
  then
    perform public.dealwright_act(p_key_id, 'create_contact', jsonb_build_object('name', coalesce(p_lead ->> 'contact_name', p_lead ->> 'contact_email'),
      'email', p_lead ->> 'contact_email', 'phone', p_lead ->> 'phone', 'company', p_lead ->> 'company_name', 'company_id', p_lead ->> 'company_id'));
  end if;
  return public.dealwright_act(p_key_id, 'create_deal', jsonb_strip_nulls(p_lead)) ->> 'deal_id';
end $$;

select app.offer('public.dealwright_take_lead(uuid,jsonb)', 'service_role');

create or replace function public.dealwright_integration_health(p_workspace_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.dealwright_require(p_workspace_id, 'viewer');
  return (select jsonb_build_object('totalApiRequests', l.total, 'recentApiRequests', l.total,
      'apiErrorRate', coalesce(100.0 * l.failed / nullif(l.total, 0), 0), 'webhookDeliveries', d.total, 'webhookFailures', d.failed,
      'activeApiKeys', (select count(*) from public.dealwright_api_keys where workspace_id = p_workspace_id),
      'activeWebhooks', (select count(*) from public.dealwright_webhooks where workspace_id = p_workspace_id and is_active))
    from (select count(*) as total, count(*) filter (where status_code >= 400) as failed from public.dealwright_api_logs where workspace_id = p_workspace_id) l
    -- One that nobody answered has failed as well.
    cross join (select count(*) as total, count(*) filter (where status_code >= 400 or status_code = 0 or status = 'failed') as failed
      from public.webhook_deliveries where workspace_id = p_workspace_id and app = 'dealwright') d);
end $$;

select app.offer('public.dealwright_integration_health(uuid)', 'authenticated');

create or replace function public.dealwright_mail_hours(p_workspace_id uuid, p_timezone text)
returns table (weekday int, hour int, sent bigint, opened bigint) language sql stable set search_path = '' as $$
  select extract(dow from at)::int, extract(hour from at)::int, count(*), count(*) filter (where opens > 0)
  from (select sent_at at time zone p_timezone as at, opens from public.dealwright_email_sends
    where workspace_id = p_workspace_id and opens is not null and sent_at is not null) s
  group by 1, 2
$$;

select app.offer('public.dealwright_mail_hours(uuid,text)', 'authenticated');

create or replace function app.dealwright_signed_rules(p_rules jsonb, p_former jsonb) returns jsonb language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(
    case when jsonb_typeof(rule) <> 'object' then rule
    else coalesce(
      (select former from jsonb_array_elements(app.list(p_former)) former
        where jsonb_typeof(former) = 'object' and former - 'written_by' = rule - 'written_by' limit 1),
      rule || jsonb_build_object('written_by', auth.uid())) end order by n), '[]')
  from jsonb_array_elements(app.list(p_rules)) with ordinality r (rule, n)
$$;

create or replace function app.dealwright_sign_rules() returns trigger language plpgsql set search_path = '' as $$
begin
  new.value := app.dealwright_signed_rules(new.value, case when tg_op = 'UPDATE' then old.value end);
  return new;
end $$;

create or replace function app.dealwright_start_triggers(p_deal public.dealwright_deals) returns void
language sql security definer set search_path = '' as $$
  select app.dealwright_start_run(p_deal, case t.trigger_type when 'email_sequence' then 'sequence' else 'rule' end, t.id::text,
    coalesce(t.sequence_config ->> 'name', 'Stage e-mails'), t.sequence_config, t.created_by)
  from public.dealwright_stage_triggers t
  where t.stage_id = p_deal.stage_id and t.workspace_id = p_deal.workspace_id and t.is_active and t.trigger_type in ('email_sequence', 'action')
    and not exists (select from public.dealwright_runs where deal_id = p_deal.id and rule_id = t.id::text and status = 'active')
$$;

create or replace function app.dealwright_remind(p_workspace_id uuid, p_since date) returns void
language sql security definer set search_path = '' as $$
  with today as (
    select app.dealwright_day(p_workspace_id) as day
  ), reminder as (
    select r ->> 'type' as type, coalesce((r ->> 'inactivityDays')::int, 7) as quiet_days,
      coalesce((r ->> 'closeDateDays')::int, 0) * case r ->> 'closeDateDirection' when 'after' then 1 else -1 end as shift,
      coalesce(nullif(r ->> 'notificationMessage', ''), r ->> 'name') as message
    from jsonb_array_elements(coalesce(
      (select app.list(value) from public.dealwright_settings where workspace_id = p_workspace_id and key = 'smartReminders'),
      app.setting_defaults() #> '{dealwright,smartReminders}')) r
    where r -> 'enabled' = 'true'
  ), deal as (
    select d.*, app.dealwright_day(p_workspace_id, greatest(d.created_at, (
      select max(coalesce(a.completed_at, a.scheduled_at)) from public.dealwright_activities a
      where a.deal_id = d.id and a.workspace_id = d.workspace_id and a.type <> 'stage_change' and a.deleted_at is null))) as last_day
    from public.dealwright_deals d
    where d.workspace_id = p_workspace_id and d.outcome = 'open' and d.deleted_at is null and d.owner_id is not null
  )
  select app.dealwright_notify(deal.owner_id, p_workspace_id, 'reminder', reminder.message, deal.title, deal.id)
  from deal cross join reminder cross join today
  where case reminder.type when 'inactivity' then deal.last_day + reminder.quiet_days else deal.expected_close_date + reminder.shift end
    between p_since + 1 and today.day
$$;

create or replace function public.dealwright_rule_counts(p_workspace_id uuid) returns table (rule_id text, runs bigint)
language sql stable set search_path = '' as $$
  select r.rule_id, count(*) from public.dealwright_runs r where r.workspace_id = p_workspace_id and r.kind = 'rule' group by r.rule_id
$$;

select app.offer('public.dealwright_rule_counts(uuid)', 'authenticated');

create or replace function public.dealwright_worth(p_deal_id uuid, p_currency text) returns numeric
language sql stable security definer set search_path = '' as $$
  select value * app.dealwright_rate(workspace_id, currency, p_currency, current_date) from public.dealwright_deals where id = p_deal_id
$$;

select app.offer('public.dealwright_worth(uuid,text)', 'service_role');

create or replace function public.dealwright_change_entry(
  p_workspace_id uuid, p_key text, p_former jsonb default null, p_entry jsonb default null, p_place int default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_usual constant jsonb := app.setting_defaults() #> array['dealwright', p_key];
  v_list jsonb;
  v_at int;
begin
  perform app.dealwright_require(p_workspace_id, 'editor');
  if jsonb_typeof(v_usual) is distinct from 'array' then
    raise exception 'There is no such list.' using errcode = 'PT422';
  end if;
  insert into public.dealwright_settings (workspace_id, key, value) values (p_workspace_id, p_key, v_usual)
  on conflict (workspace_id, key) do nothing;
  select app.list(value) into v_list from public.dealwright_settings where workspace_id = p_workspace_id and key = p_key for update;

  if p_former is null then
    -- Sent again, an entry is there already.
    if p_entry ? 'id' and exists (select from jsonb_array_elements(v_list) e where e -> 'id' = p_entry -> 'id') then return v_list; end if;
    v_list := v_list || jsonb_build_array(p_entry);
  else
    select n - 1 into v_at from jsonb_array_elements(v_list) with ordinality e (entry, n)
    where case jsonb_typeof(entry) when 'object' then entry - 'written_by' else entry end
      = case jsonb_typeof(p_former) when 'object' then p_former - 'written_by' else p_former end
    order by n - 1 is distinct from p_place, n limit 1;
    if v_at is null then
      raise exception 'Somebody else changed this meanwhile. Look at it again.' using errcode = 'PT409';
    end if;
    v_list := case when p_entry is null then v_list - v_at else jsonb_set(v_list, array[v_at::text], p_entry) end;
  end if;
  if pg_column_size(v_list) > 2000000 then raise exception 'This list is too long.' using errcode = 'PT422'; end if;
  if p_key = 'automations' then
    v_list := app.dealwright_signed_rules(v_list, (select value from public.dealwright_settings where workspace_id = p_workspace_id and key = p_key));
  end if;
  update public.dealwright_settings set value = v_list where workspace_id = p_workspace_id and key = p_key;
  return v_list;
end $$;

select app.offer('public.dealwright_change_entry(uuid,text,jsonb,jsonb,integer)', 'authenticated');

create or replace function app.check_timezone() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.timezone <> 'UTC' and not exists (select from pg_catalog.pg_timezone_names where name = new.timezone) then
    raise exception 'This time zone isn’t known.' using errcode = 'PT422';
  end if;
  return new;
end $$;

create or replace function app.dealwright_note(
  p_workspace_id uuid, p_action text, p_type text, p_id text, p_title text, p_details jsonb default '{}'
) returns void language sql security definer set search_path = '' as $$
  insert into public.dealwright_audit_log (workspace_id, user_id, action, entity_type, entity_id, entity_title, details)
  -- A workspace that is being deleted takes its records along.
  select id, (select u.id from auth.users u where u.id = auth.uid()), p_action, p_type, p_id, left(p_title, 500), p_details
  from public.workspaces where id = p_workspace_id
$$;

create or replace function app.dealwright_note_records() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  execute format($q$
    select app.dealwright_note(workspace_id, action, %1$L, case count(*) when 1 then min(id::text) end, case count(*) when 1 then min(title) end,
      case when count(*) > 1 then jsonb_build_object('count', count(*)) else '{}' end)
    from (select n.workspace_id, n.id, n.%2$I as title, case
        when n.merged_into is not null and o.merged_into is null then 'merged'
        when n.deleted_at is not null and o.deleted_at is null then 'deleted'
        when n.deleted_at is null and o.deleted_at is not null then 'restored' %3$s end as action
      from after n join before o using (id)) changed
    where action is not null group by workspace_id, action$q$, tg_argv[0], tg_argv[1],
    case tg_argv[0] when 'deal' then 'when n.outcome <> o.outcome then case n.outcome when ''open'' then ''reopened'' else n.outcome end' else '' end);
  return null;
end $$;

create or replace function app.dealwright_note_row() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_row constant jsonb := to_jsonb(case when tg_op = 'DELETE' then old else new end);
begin
  perform app.dealwright_note((v_row ->> 'workspace_id')::uuid, case tg_op when 'INSERT' then 'added' when 'UPDATE' then 'changed' else 'removed' end,
    tg_argv[0], v_row ->> 'id', coalesce(v_row ->> 'name', v_row ->> 'key'));
  return null;
end $$;

create or replace function app.dealwright_note_member() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_member constant public.workspace_members := case when tg_op = 'DELETE' then old else new end;
begin
  if exists (select from public.dealwright_pipelines where workspace_id = v_member.workspace_id) then
    perform app.dealwright_note(v_member.workspace_id, case tg_op when 'DELETE' then 'removed' else 'changed' end, 'member', v_member.user_id::text,
      (select coalesce(nullif(display_name, ''), email) from public.profiles where user_id = v_member.user_id),
      case tg_op when 'UPDATE' then jsonb_build_object('from', old.role, 'to', new.role) else '{}' end);
  end if;
  return null;
end $$;

create or replace function public.dealwright_log_action(
  p_workspace_id uuid, p_action text, p_entity_type text, p_entity_title text default null, p_details jsonb default '{}'
) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_require(p_workspace_id, 'viewer');
  if p_action not in ('exported', 'imported') or pg_column_size(p_details) > 2000 then
    raise exception 'This is noted by itself.' using errcode = '42501';
  end if;
  perform app.dealwright_note(p_workspace_id, p_action, left(p_entity_type, 50), null, p_entity_title, p_details);
end $$;

select app.offer('public.dealwright_log_action(uuid,text,text,text,jsonb)', 'authenticated');

create or replace function public.dealwright_reset(p_workspace_id uuid) returns timestamptz
language plpgsql security definer set search_path = '' as $$
declare v_at constant timestamptz := now();
begin
  perform app.dealwright_require(p_workspace_id, 'admin');
  perform set_config('app.is_quiet', 'on', true);
  update public.dealwright_activities set deleted_at = v_at where workspace_id = p_workspace_id and deleted_at is null;
  update public.dealwright_contacts set deleted_at = v_at where workspace_id = p_workspace_id and deleted_at is null;
  update public.dealwright_deals set deleted_at = v_at where workspace_id = p_workspace_id and deleted_at is null;
  update public.dealwright_runs set status = 'ended' where workspace_id = p_workspace_id and status = 'active';
  perform app.dealwright_note(p_workspace_id, 'reset', 'workspace', null, null, jsonb_build_object('at', v_at));
  perform set_config('app.is_quiet', '', true);
  return v_at;
end $$;

select app.offer('public.dealwright_reset(uuid)', 'authenticated');

create or replace function public.dealwright_last_reset(p_workspace_id uuid) returns timestamptz
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.dealwright_require(p_workspace_id, 'admin');
  return (select (l.details ->> 'at')::timestamptz from public.dealwright_audit_log l
    where l.workspace_id = p_workspace_id and l.action = 'reset' and l.created_at > now() - interval '1 day'
      and not exists (select from public.dealwright_audit_log u where u.workspace_id = p_workspace_id and u.action = 'brought back'
        and u.details ->> 'at' = l.details ->> 'at')
    order by l.created_at desc limit 1);
end $$;

select app.offer('public.dealwright_last_reset(uuid)', 'authenticated');

create or replace function public.dealwright_undo_reset(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_at constant timestamptz := public.dealwright_last_reset(p_workspace_id);
begin
  if v_at is null then raise exception 'There is nothing to bring back any more.' using errcode = 'PT404'; end if;
  perform set_config('app.is_quiet', 'on', true);
  update public.dealwright_deals set deleted_at = null where workspace_id = p_workspace_id and deleted_at = v_at and merged_into is null;
  update public.dealwright_contacts set deleted_at = null where workspace_id = p_workspace_id and deleted_at = v_at and merged_into is null;
  update public.dealwright_activities set deleted_at = null where workspace_id = p_workspace_id and deleted_at = v_at;
  perform app.dealwright_note(p_workspace_id, 'brought back', 'workspace', null, null, jsonb_build_object('at', to_jsonb(v_at)));
  perform set_config('app.is_quiet', '', true);
end $$;

select app.offer('public.dealwright_undo_reset(uuid)', 'authenticated');

create or replace function app.setting_defaults() returns jsonb
language sql immutable set search_path = '' as $$
  select '{
  "fiscora": {
    "onboarding": {
      "version": 1,
      "answers": {
        "businessKind": "services",
        "tracksInventory": false,
        "runsPayroll": false,
        "usesProjects": false,
        "multiCurrency": false,
        "sendsEstimates": false,
        "usesPurchaseOrders": false,
        "teamSize": "solo",
        "wantsPortal": false
      }
    },
    "locale": {
      "language": "system",
      "date_format": "MM/dd/yyyy",
      "time_format": "h:mm a",
      "number_format": "1,234.56",
      "negative_style": "minus",
      "currency_position": "prefix",
      "timezone": "UTC",
      "first_day_of_week": 1,
      "working_days": [
        1,
        2,
        3,
        4,
        5
      ],
      "rtl_preview": false
    },
    "preferences": {
      "rounding": "half_up"
    },
    "invoicing": {
      "payment_terms_days": 14,
      "default_tax_rate": 0,
      "late_fee_enabled": false,
      "late_fee_basis": "percent",
      "late_fee_value": 1.5,
      "late_fee_grace_days": 3
    },
    "accounting_policy": {
      "basis": "accrual",
      "period_lock_strength": "soft",
      "period_lock_override_roles": [
        "owner",
        "admin"
      ],
      "retained_earnings_account": "3900",
      "rounding_account": "8900",
      "suspense_account": "1090",
      "auto_post_threshold": 0,
      "approval_required_over": 5000,
      "approval_enabled": false,
      "opening_balances_locked": false,
      "dimensions": [
        {
          "id": "class",
          "key": "class",
          "label": "Class",
          "required_on": [],
          "enabled": false
        },
        {
          "id": "location",
          "key": "location",
          "label": "Location",
          "required_on": [],
          "enabled": false
        },
        {
          "id": "project",
          "key": "project",
          "label": "Project",
          "required_on": [],
          "enabled": false
        }
      ]
    },
    "default_accounts": {},
    "banking": {
      "default_clearing_account": "1090",
      "default_fee_account": "6800",
      "default_interest_income_account": "7100",
      "default_interest_expense_account": "8100",
      "default_rounding_account": "8900",
      "statement_format": "auto",
      "csv_date_column": "Date",
      "csv_amount_column": "Amount",
      "csv_description_column": "Description",
      "csv_invert_amount": false,
      "ofx_strict_mode": false,
      "reconciliation_tolerance_amount": 0.05,
      "reconciliation_tolerance_days": 2,
      "match_confidence_threshold": 80,
      "auto_match_enabled": true,
      "rules": []
    },
    "fx": {
      "enabled_currencies": [
        "USD",
        "EUR",
        "GBP"
      ],
      "fx_provider": "ecb",
      "refresh_cadence": "daily",
      "rounding": "half_up",
      "rounding_precision": 2,
      "realized_gain_account": "7300",
      "realized_loss_account": "8300",
      "unrealized_gain_account": "7310",
      "unrealized_loss_account": "8310",
      "revaluation_enabled": false,
      "revaluation_cadence": "monthly",
      "revaluation_day": 1,
      "manual_rates": {}
    },
    "tax": {
      "registrations": [],
      "reverse_charge": false,
      "withholding_enabled": false,
      "withholding_rate": 0,
      "place_of_supply": "destination",
      "filing_frequency": "quarterly",
      "prices_include_tax": false
    },
    "einvoicing": {
      "regime": "",
      "vatNumber": "",
      "sellerName": ""
    },
    "automation": {
      "rules": [],
      "alerts": [],
      "schedules": []
    },
    "integrations": {
      "bank_feeds": [
        {
          "id": "plaid",
          "name": "Plaid",
          "status": "disconnected"
        },
        {
          "id": "yodlee",
          "name": "Yodlee",
          "status": "disconnected"
        },
        {
          "id": "truelayer",
          "name": "TrueLayer",
          "status": "disconnected"
        }
      ],
      "gateways": [
        {
          "id": "stripe",
          "name": "Stripe",
          "enabled": false,
          "default_for": []
        },
        {
          "id": "paddle",
          "name": "Paddle",
          "enabled": false,
          "default_for": []
        },
        {
          "id": "paypal",
          "name": "PayPal",
          "enabled": false,
          "default_for": []
        }
      ],
      "cross_apps": [
        {
          "id": "daymark",
          "label": "Daymark - book payment reminders",
          "enabled": true
        },
        {
          "id": "postara",
          "label": "Postara - send branded emails",
          "enabled": true
        },
        {
          "id": "inkseal",
          "label": "Inkseal - sign quotes and contracts",
          "enabled": false
        },
        {
          "id": "pactora",
          "label": "Pactora - attach engagement letters",
          "enabled": false
        },
        {
          "id": "crewden",
          "label": "Crewden - sync employees and payroll",
          "enabled": false
        }
      ],
      "storage_backend": "s3"
    },
    "ai": {
      "enabled": true,
      "default_model": "google/gemini-2.5-flash",
      "surfaces": {
        "categorisation": true,
        "receipt_ocr": true,
        "anomaly_detection": true,
        "narrative_reports": false,
        "search": true,
        "forecasting": false,
        "suggested_journals": false
      },
      "auto_apply_threshold": 0.85,
      "data_sharing": "anonymised",
      "retention_days": 30,
      "per_user_optout": true,
      "custom_instructions": ""
    },
    "data": {
      "backup": {
        "enabled": false,
        "frequency": "weekly",
        "hour": 2,
        "destination": "s3",
        "encrypt": true,
        "retain_count": 8
      },
      "retention": {
        "enabled": false,
        "documents_years": 7,
        "journals_years": 10,
        "audit_log_days": 365,
        "attachments_years": 7,
        "auto_purge": false
      },
      "gdpr": {
        "data_region": "auto",
        "allow_data_export_self_serve": true,
        "allow_deletion_self_serve": false
      }
    },
    "notifications": {
      "channels": {
        "in_app": {
          "enabled": true,
          "target": ""
        },
        "email": {
          "enabled": true,
          "target": ""
        },
        "browser_push": {
          "enabled": false,
          "target": ""
        },
        "mobile_push": {
          "enabled": false,
          "target": ""
        },
        "slack": {
          "enabled": false,
          "target": ""
        },
        "teams": {
          "enabled": false,
          "target": ""
        }
      },
      "events": {
        "invoice.paid": {
          "in_app": true,
          "email": false
        },
        "invoice.overdue": {
          "in_app": true,
          "email": true
        },
        "bill.due": {
          "in_app": true,
          "email": false
        },
        "bill.approved": {
          "in_app": true,
          "email": false
        },
        "low_stock": {
          "in_app": true,
          "email": false
        },
        "reconciliation.drift": {
          "in_app": true,
          "email": false
        },
        "approval.requested": {
          "in_app": true,
          "email": true
        },
        "payroll.run": {
          "in_app": true,
          "email": false
        },
        "period.closing": {
          "in_app": true,
          "email": false
        },
        "report.ready": {
          "in_app": true,
          "email": false
        },
        "tax.filing_due": {
          "in_app": true,
          "email": false
        }
      },
      "quiet_hours": {
        "enabled": false,
        "start": "21:00",
        "end": "07:00"
      },
      "digest": {
        "enabled": false,
        "frequency": "weekly",
        "day_of_week": 1,
        "hour": 8
      },
      "escalations": []
    }
  },
  "sharewick": {
    "snapshots": {
      "autoOnRoundClose": true,
      "autoOnGrantExercise": false,
      "maxRetention": 100,
      "labelFormat": "{event}, {date}"
    },
    "valuation_expiry": {
      "enabled": true,
      "email_admins": false,
      "windows": [
        90,
        30
      ]
    }
  },
  "dealwright": {
    "dealRotDays": 14,
    "currency": "USD",
    "dateFormat": "MM/DD/YYYY",
    "winReasons": [
      "Best value proposition",
      "Strong relationship",
      "Superior product fit",
      "Competitive pricing",
      "Fast implementation"
    ],
    "lossReasons": [
      "Price too high",
      "Went with competitor",
      "Budget cut / no budget",
      "Timing not right",
      "Requirements changed",
      "No decision made",
      "Champion left company"
    ],
    "goals": [],
    "emailTemplates": [],
    "automations": [],
    "smartReminders": [
      {
        "id": "rem-inactivity-7",
        "name": "7-Day Inactivity Alert",
        "enabled": true,
        "type": "inactivity",
        "inactivityDays": 7,
        "notificationMessage": "No activity for 7 days — follow up!"
      },
      {
        "id": "rem-close-3",
        "name": "3 Days Before Close",
        "enabled": true,
        "type": "close_date",
        "closeDateDays": 3,
        "closeDateDirection": "before",
        "notificationMessage": "Deal closing in 3 days!"
      },
      {
        "id": "rem-overdue",
        "name": "Overdue Deal Alert",
        "enabled": true,
        "type": "close_date",
        "closeDateDays": 1,
        "closeDateDirection": "after",
        "notificationMessage": "Deal is past expected close date!"
      }
    ],
    "followUpSequences": [],
    "customTemplates": [],
    "playbooks": []
  }
}'::jsonb
$$;
set check_function_bodies = on;
-- End of the functions.

create trigger check_timezone before insert or update of timezone on public.workspaces
  for each row execute function app.check_timezone();
grant update (timezone) on public.workspaces to authenticated;

create trigger note after update on public.dealwright_deals referencing old table as before new table as after
  for each statement execute function app.dealwright_note_records('deal', 'title');
create trigger note after update on public.dealwright_contacts referencing old table as before new table as after
  for each statement execute function app.dealwright_note_records('contact', 'name');
create trigger note after insert or delete or update of value on public.dealwright_settings
  for each row execute function app.dealwright_note_row('setting');
create trigger note after insert or delete or update of name, color on public.dealwright_stages
  for each row execute function app.dealwright_note_row('stage');
create trigger note after insert or delete or update of name on public.dealwright_pipelines
  for each row execute function app.dealwright_note_row('pipeline');
create trigger note after insert or delete or update of name, field_type, is_required, options on public.dealwright_custom_fields
  for each row execute function app.dealwright_note_row('custom field');
create trigger note after insert or delete or update on public.dealwright_stage_triggers
  for each row execute function app.dealwright_note_row('stage trigger');
create trigger note after insert or delete or update of name, monthly_cost, is_active on public.dealwright_sources
  for each row execute function app.dealwright_note_row('lead source');
create trigger note after insert or delete on public.dealwright_api_keys
  for each row execute function app.dealwright_note_row('API key');
create trigger note after insert or delete or update of name, url, events, is_active, secret, headers on public.dealwright_webhooks
  for each row execute function app.dealwright_note_row('webhook');
create trigger note_deals after delete or update of role on public.workspace_members
  for each row execute function app.dealwright_note_member();

-- Customers, and what is being sold to them.

-- ---------------------------------------------------------------- pipelines

create table public.dealwright_pipelines (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  position int not null default 0,
  created_at timestamptz not null default now(),
  unique (id, workspace_id)
);
create index on public.dealwright_pipelines (workspace_id);
select app.protect_workspace('public.dealwright_pipelines', 'viewer', 'admin');

create table public.dealwright_stages (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  pipeline_id uuid not null,
  name text not null check (trim(name) <> ''),
  color text not null default '#64748b' check (color ~ '^#[0-9a-fA-F]{6}$'),
  position int not null default 0,
  created_at timestamptz not null default now(),
  unique (id, pipeline_id),
  foreign key (pipeline_id, workspace_id) references public.dealwright_pipelines (id, workspace_id) on delete cascade
);
create index on public.dealwright_stages (workspace_id);
create index on public.dealwright_stages (pipeline_id, position);
select app.protect_workspace('public.dealwright_stages', 'viewer', 'admin');

create table public.dealwright_sources (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  color text not null default '#14b8a6',
  icon text not null default 'zap',
  monthly_cost numeric not null default 0 check (monthly_cost >= 0),
  is_active boolean not null default true,
  position int not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, workspace_id)
);
create index on public.dealwright_sources (workspace_id);
select app.touches('public.dealwright_sources');
select app.protect_workspace('public.dealwright_sources');

-- ---------------------------------------------------------------- people and deals

-- These three are written without a connection too, and may arrive in any order. So what they say of each other is
-- no foreign key. Deleted rows are hidden for a day; merged ones stay longer and hand on what still reaches them.

create table public.dealwright_contacts (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null default '' check (length(name) <= 500),
  email text not null default '' check (length(email) <= 500),
  phone text not null default '' check (length(phone) <= 200),
  company text not null default '' check (length(company) <= 500),
  company_id text,
  avatar_url text,
  tags text[] not null default '{}',
  deleted_at timestamptz,
  merged_into uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.dealwright_contacts (workspace_id, id);
create index on public.dealwright_contacts (workspace_id, lower(email));
create index on public.dealwright_contacts (updated_at) where deleted_at is not null;
select app.touches('public.dealwright_contacts');
select app.protect_workspace('public.dealwright_contacts');
select app.keep_list('public.dealwright_contacts', 'workspace_id');

create table public.dealwright_deals (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  pipeline_id uuid not null,
  stage_id uuid not null,
  title text not null check (trim(title) <> '' and length(title) <= 500),
  value numeric not null default 0 check (value >= 0),
  currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$'),
  contact_id uuid,
  company_id text,
  contact_name text,
  contact_email text,
  company_name text,
  probability int not null default 50 check (probability between 0 and 100),
  expected_close_date date,
  owner_id uuid references auth.users (id) on delete set null,
  notes text,
  priority text not null default 'medium' check (priority in ('low', 'medium', 'high', 'urgent')),
  outcome text not null default 'open' check (outcome in ('open', 'won', 'lost')),
  outcome_reason text,
  closed_at timestamptz,
  -- What one unit of its currency was worth on that day, in the workspace's currency of then.
  closed_rate numeric,
  closed_currency text,
  position double precision not null default 0,
  source_id uuid,
  labels text[] not null default '{}',
  -- Came with a file: nobody is told of it, and no rule acts on it.
  is_imported boolean not null default false,
  deleted_at timestamptz,
  merged_into uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, workspace_id),
  foreign key (pipeline_id, workspace_id) references public.dealwright_pipelines (id, workspace_id),
  foreign key (stage_id, pipeline_id) references public.dealwright_stages (id, pipeline_id),
  foreign key (source_id, workspace_id) references public.dealwright_sources (id, workspace_id) on delete set null (source_id)
);
create index on public.dealwright_deals (workspace_id, id);
create index on public.dealwright_deals (pipeline_id, stage_id);
create index on public.dealwright_deals (stage_id);
create index on public.dealwright_deals (contact_id) where contact_id is not null;
create index on public.dealwright_deals (source_id) where source_id is not null;
create index on public.dealwright_deals (updated_at) where deleted_at is not null;
select app.touches('public.dealwright_deals');
select app.protect_workspace('public.dealwright_deals');
select app.keep_list('public.dealwright_deals', 'workspace_id');

create table public.dealwright_activities (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  deal_id uuid,
  type text not null default 'task' check (type in ('call', 'email', 'meeting', 'task', 'note', 'stage_change')),
  title text not null default 'Untitled' check (length(title) <= 1000),
  description text not null default '' check (length(description) <= 100000),
  scheduled_at timestamptz not null default now(),
  completed_at timestamptz,
  -- Of a "stage_change": where the deal went, whatever the stage is called later.
  stage_id uuid,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.dealwright_activities (workspace_id, id);
create index on public.dealwright_activities (deal_id);
select app.touches('public.dealwright_activities');
select app.protect_workspace('public.dealwright_activities');
select app.keep_list('public.dealwright_activities', 'workspace_id');

-- ---------------------------------------------------------------- settings

create table public.dealwright_settings (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  key text not null check (length(key) <= 100),
  value jsonb not null,
  updated_at timestamptz not null default now(),
  unique (workspace_id, key)
);
select app.touches('public.dealwright_settings');
select app.protect_workspace('public.dealwright_settings');

create table public.dealwright_custom_fields (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  field_type text not null default 'text'
    check (field_type in ('text', 'number', 'currency', 'date', 'select', 'multi_select', 'checkbox', 'url', 'email', 'phone')),
  is_required boolean not null default false,
  position int not null default 1,
  options jsonb,
  created_at timestamptz not null default now(),
  unique (id, workspace_id)
);
create index on public.dealwright_custom_fields (workspace_id);
select app.protect_workspace('public.dealwright_custom_fields');

create table public.dealwright_exchange_rates (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  from_currency text not null check (from_currency ~ '^[A-Z]{3}$'),
  to_currency text not null check (to_currency ~ '^[A-Z]{3}$'),
  rate numeric not null check (rate > 0),
  updated_at timestamptz not null default now(),
  unique (workspace_id, from_currency, to_currency)
);
select app.touches('public.dealwright_exchange_rates');
select app.protect_workspace('public.dealwright_exchange_rates');

-- ---------------------------------------------------------------- around a deal

-- What hangs on a deal in tables of its own goes with it, and belongs to the deal's workspace.
create table public.dealwright_deal_custom_values (
  deal_id uuid not null,
  field_id uuid not null,
  workspace_id uuid not null,
  value jsonb,
  updated_at timestamptz not null default now(),
  primary key (deal_id, field_id),
  foreign key (deal_id, workspace_id) references public.dealwright_deals (id, workspace_id) on delete cascade,
  foreign key (field_id, workspace_id) references public.dealwright_custom_fields (id, workspace_id) on delete cascade
);
create index on public.dealwright_deal_custom_values (field_id);
create index on public.dealwright_deal_custom_values (workspace_id);
select app.touches('public.dealwright_deal_custom_values');
select app.protect_workspace('public.dealwright_deal_custom_values');

create table public.dealwright_deal_comments (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  deal_id uuid not null,
  parent_id uuid references public.dealwright_deal_comments (id) on delete cascade,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  content text not null check (trim(content) <> '' and length(content) <= 20000),
  is_edited boolean not null default false,
  is_resolved boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  foreign key (deal_id, workspace_id) references public.dealwright_deals (id, workspace_id) on delete cascade
);
create index on public.dealwright_deal_comments (deal_id, created_at);
create index on public.dealwright_deal_comments (parent_id) where parent_id is not null;
create index on public.dealwright_deal_comments (workspace_id);
select app.touches('public.dealwright_deal_comments');
select app.protect_workspace('public.dealwright_deal_comments');
create policy own_words on public.dealwright_deal_comments as restrictive for insert to authenticated
  with check (user_id = (select auth.uid()));
create policy own_to_remove on public.dealwright_deal_comments as restrictive for delete to authenticated
  using (user_id = (select auth.uid()));

create table public.dealwright_deal_attachments (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  deal_id uuid not null,
  file_name text not null check (trim(file_name) <> ''),
  file_size bigint not null default 0 check (file_size >= 0),
  -- Below "<workspace>/dealwright/", where its file lies.
  file_key text not null check (file_key ~ '^[^/]' and file_key !~ '(^|/)\.{1,2}(/|$)'),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  foreign key (deal_id, workspace_id) references public.dealwright_deals (id, workspace_id) on delete cascade
);
create index on public.dealwright_deal_attachments (deal_id, created_at);
create index on public.dealwright_deal_attachments (workspace_id);
select app.protect_workspace('public.dealwright_deal_attachments');

-- ---------------------------------------------------------------- proposals by link

create table public.dealwright_deal_shares (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  deal_id uuid not null,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  share_token text not null default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  title text not null,
  description text not null default '',
  deal_snapshot jsonb not null,
  branding jsonb not null default '{}',
  settings jsonb not null default '{}',
  status text not null default 'active' check (status in ('active', 'revoked')),
  expires_at timestamptz,
  view_count int not null default 0,
  last_viewed_at timestamptz,
  approved_at timestamptz,
  approved_by text,
  rejected_at timestamptz,
  rejected_reason text,
  created_at timestamptz not null default now(),
  -- As all links for people outside are looked up.
  token text generated always as (share_token) stored,
  is_active boolean generated always as (status = 'active') stored,
  foreign key (deal_id, workspace_id) references public.dealwright_deals (id, workspace_id) on delete cascade
);
create index on public.dealwright_deal_shares (deal_id, created_at desc);
create index on public.dealwright_deal_shares (workspace_id);
select app.protect_workspace('public.dealwright_deal_shares');
-- Made by a function, which takes the snapshot from the deal itself. What was sent stands still.
revoke insert, update, delete on public.dealwright_deal_shares from authenticated;
grant update (status) on public.dealwright_deal_shares to authenticated;
select app.open_outside('public.dealwright_deal_shares', 'proposal');

create table public.dealwright_deal_share_views (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  share_id uuid not null references public.dealwright_deal_shares (id) on delete cascade,
  viewer_name text,
  viewer_email text,
  sections_viewed text[] not null default '{}',
  time_spent_seconds int not null default 0,
  created_at timestamptz not null default now()
);
create index on public.dealwright_deal_share_views (share_id, created_at desc);
create index on public.dealwright_deal_share_views (workspace_id);
select app.protect_workspace('public.dealwright_deal_share_views');
select app.only_read('public.dealwright_deal_share_views');

-- ---------------------------------------------------------------- mail

create table public.dealwright_email_sends (
  -- That of its letter.
  id uuid primary key,
  workspace_id uuid not null,
  deal_id uuid not null,
  contact_id uuid,
  sent_by uuid references auth.users (id) on delete set null,
  to_email text not null,
  subject text not null,
  template_name text,
  tracking_id uuid generated always as (id) stored,
  status text not null default 'waiting',
  error text,
  -- What can't be counted is missing, and not 0.
  opens int,
  clicks int,
  replies int,
  last_open_at timestamptz,
  sent_at timestamptz not null default now(),
  foreign key (deal_id, workspace_id) references public.dealwright_deals (id, workspace_id) on delete cascade
);
create index on public.dealwright_email_sends (deal_id, sent_at desc);
create index on public.dealwright_email_sends (workspace_id, sent_at desc);
create index on public.dealwright_email_sends (workspace_id, lower(to_email));
create index on public.dealwright_email_sends (contact_id) where contact_id is not null;
select app.protect_workspace('public.dealwright_email_sends');
select app.only_read('public.dealwright_email_sends');

create table public.dealwright_email_events (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  email_send_id uuid not null references public.dealwright_email_sends (id) on delete cascade,
  -- Who wrote the mail: only they hear of it.
  sent_by uuid references auth.users (id) on delete set null,
  event_type text not null check (event_type in ('open', 'click', 'reply', 'bounce', 'unsubscribe')),
  metadata jsonb not null default '{}',
  created_at timestamptz not null default now()
);
create index on public.dealwright_email_events (email_send_id, created_at desc);
create index on public.dealwright_email_events (workspace_id);
select app.protect_workspace('public.dealwright_email_events');
select app.only_read('public.dealwright_email_events');

create table public.dealwright_deal_engagement (
  deal_id uuid primary key,
  workspace_id uuid not null,
  score int not null default 0 check (score between 0 and 100),
  emails_sent int not null default 0,
  emails_opened int,
  emails_clicked int,
  emails_replied int,
  last_open_at timestamptz,
  last_click_at timestamptz,
  last_reply_at timestamptz,
  updated_at timestamptz not null default now(),
  foreign key (deal_id, workspace_id) references public.dealwright_deals (id, workspace_id) on delete cascade
);
create index on public.dealwright_deal_engagement (workspace_id);
select app.protect_workspace('public.dealwright_deal_engagement');
select app.only_read('public.dealwright_deal_engagement');

-- ---------------------------------------------------------------- rules, and who is told

create table public.dealwright_stage_triggers (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  stage_id uuid not null references public.dealwright_stages (id) on delete cascade,
  trigger_type text not null default 'email_sequence',
  sequence_config jsonb not null default '{}',
  is_active boolean not null default true,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.dealwright_stage_triggers (workspace_id);
create index on public.dealwright_stage_triggers (stage_id);
select app.touches('public.dealwright_stage_triggers');
select app.protect_workspace('public.dealwright_stage_triggers');

-- A deal on its way through the steps of a rule, or through a series of mails.
create table public.dealwright_runs (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  deal_id uuid not null,
  kind text not null check (kind in ('rule', 'sequence')),
  rule_id text,
  name text not null default '',
  -- The steps as they were when it began.
  flow jsonb not null,
  -- In whose name it writes.
  author_id uuid references auth.users (id) on delete set null,
  step text,
  tries int not null default 0,
  woken text,
  due_at timestamptz not null default now(),
  -- How many rules set each other off before it.
  round int not null default 0,
  status text not null default 'active' check (status in ('active', 'completed', 'failed', 'ended')),
  error text,
  created_at timestamptz not null default now(),
  foreign key (deal_id, workspace_id) references public.dealwright_deals (id, workspace_id) on delete cascade
);
create index on public.dealwright_runs (deal_id);
create index on public.dealwright_runs (workspace_id, rule_id);
select app.protect_workspace('public.dealwright_runs');
select app.only_read('public.dealwright_runs');

create table public.dealwright_notifications (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  type text not null default 'other',
  title text not null,
  message text not null default '',
  deal_id uuid,
  is_read boolean not null default false,
  snoozed_until timestamptz,
  created_at timestamptz not null default now()
);
create index on public.dealwright_notifications (user_id, created_at desc);
create index on public.dealwright_notifications (workspace_id);
select app.protect_personal('public.dealwright_notifications');
revoke insert, update on public.dealwright_notifications from authenticated;
grant update (is_read, snoozed_until) on public.dealwright_notifications to authenticated;

create table public.dealwright_notification_prefs (
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  -- Kinds of notices that this person doesn't want.
  muted text[] not null default '{}',
  email_digest boolean not null default false,
  digest_frequency text not null default 'daily' check (digest_frequency in ('daily', 'weekly')),
  primary key (user_id, workspace_id)
);
create index on public.dealwright_notification_prefs (workspace_id);
select app.protect_personal('public.dealwright_notification_prefs');

create table public.dealwright_webhooks (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  url text not null check (url ~ '^https?://\S+$'),
  secret text check (length(secret) between 1 and 200),
  events text[] not null default '{}',
  is_active boolean not null default true,
  headers jsonb not null default '{}' check (jsonb_typeof(headers) = 'object'),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.dealwright_webhooks (workspace_id);
select app.touches('public.dealwright_webhooks');
select app.protect_workspace('public.dealwright_webhooks', 'admin', 'admin');
select app.open_webhooks('dealwright', 'public.dealwright_webhooks');
-- Other services' keys stand in them.
select app.hide_columns('public.dealwright_webhooks', 'secret', 'headers');

create table public.dealwright_pipeline_snapshots (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  pipeline_id uuid not null,
  snapshot_date date not null default (now() at time zone 'UTC')::date,
  stage_data jsonb not null default '[]',
  total_deals int not null default 0,
  total_value numeric not null default 0,
  weighted_value numeric not null default 0,
  open_deals int not null default 0,
  won_deals int not null default 0,
  lost_deals int not null default 0,
  won_value numeric not null default 0,
  win_rate numeric not null default 0,
  created_at timestamptz not null default now(),
  unique (pipeline_id, snapshot_date),
  foreign key (pipeline_id, workspace_id) references public.dealwright_pipelines (id, workspace_id) on delete cascade
);
create index on public.dealwright_pipeline_snapshots (workspace_id);
select app.protect_workspace('public.dealwright_pipeline_snapshots');
select app.only_read('public.dealwright_pipeline_snapshots');

select app.announce('public.dealwright_pipelines', 'public.dealwright_stages', 'public.dealwright_deal_comments',
  'public.dealwright_email_sends', 'public.dealwright_email_events', 'public.dealwright_notifications', 'public.dealwright_deal_shares');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.dealwright_require(p_workspace_id uuid, p_role text) returns void
language plpgsql stable set search_path = '' as $$
begin
  if p_workspace_id is null or not p_workspace_id = any (app.my_workspaces(p_role)) then
    raise exception 'You may not change this.' using errcode = '42501';
  end if;
end $$;

create or replace function app.dealwright_is_quiet() returns boolean language sql stable set search_path = '' as $$
  select coalesce(current_setting('app.is_quiet', true), '') = 'on'
$$;

create or replace function app.dealwright_current(p_table regclass, p_id uuid, p_workspace_id uuid) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare v_id uuid;
begin
  execute format('select merged_into from %s where id = $1 and workspace_id = $2', p_table) into v_id using p_id, p_workspace_id;
  return coalesce(v_id, p_id);
end $$;

create or replace function app.dealwright_pass_on() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_changed jsonb;
  v_columns text;
begin
  select jsonb_object_agg(key, value), string_agg(quote_ident(key), ', ') into v_changed, v_columns
  from jsonb_each(to_jsonb(new))
  where value is distinct from to_jsonb(old) -> key and key not in ('updated_at', 'deleted_at', 'merged_into');
  if v_columns is not null then
    execute format('update public.%1$I t set (%2$s) = (select %2$s from jsonb_populate_record(null::public.%1$I, $1))
      where id = $2 and workspace_id = $3', tg_table_name, v_columns) using v_changed, new.merged_into, new.workspace_id;
  end if;
  return null;
end $$;

create or replace function app.dealwright_complete_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_was constant text := case when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_stage public.dealwright_stages;
begin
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
    new.closed_rate := app.dealwright_rate(new.workspace_id, new.currency, new.closed_currency, (new.closed_at at time zone 'UTC')::date);
  else
    new.closed_currency := old.closed_currency;
    new.closed_rate := old.closed_rate;
  end if;
  return new;
end $$;

create or replace function app.dealwright_follow_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_was constant text := case when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_owner constant uuid := case when tg_op = 'UPDATE' then old.owner_id end;
  v_has_moved constant boolean := tg_op = 'UPDATE' and new.stage_id <> old.stage_id;
  v_told constant jsonb := jsonb_build_object('id', new.id, 'title', new.title, 'value', new.value, 'currency', new.currency);
  v_stage text;
begin
  if app.dealwright_is_quiet() or new.merged_into is not null then return null; end if;
  if new.deleted_at is not null then
    perform app.dealwright_end_runs(new.id, null);
    return null;
  end if;
  if v_has_moved then
    select name into v_stage from public.dealwright_stages where id = new.stage_id;
    insert into public.dealwright_activities (workspace_id, deal_id, type, title, completed_at, stage_id, created_by)
    values (new.workspace_id, new.id, 'stage_change', 'Moved to ' || v_stage, now(), new.stage_id, auth.uid());
  end if;
  if tg_op = 'INSERT' and new.is_imported then return null; end if;

  if tg_op = 'INSERT' then
    perform app.tell_webhooks('dealwright', new.workspace_id, 'deal.created', jsonb_build_object('deal', v_told));
    perform app.dealwright_start_rules(new, 'deal_created');
  elsif v_has_moved then
    perform app.tell_webhooks('dealwright', new.workspace_id, 'deal.stage_changed', jsonb_build_object('deal', v_told, 'stage', v_stage));
    perform app.dealwright_start_rules(new, 'stage_changed');
  end if;
  if new.outcome <> v_was and new.outcome <> 'open' then
    perform app.dealwright_end_runs(new.id, 'sequence');
    perform app.tell_webhooks('dealwright', new.workspace_id, 'deal.' || new.outcome,
      jsonb_build_object('deal', v_told || jsonb_build_object('reason', new.outcome_reason), 'outcome', new.outcome));
    perform app.dealwright_start_rules(new, 'deal_' || new.outcome);
  elsif new.outcome = 'open' and (tg_op = 'INSERT' or v_has_moved) then
    perform app.dealwright_start_triggers(new);
  end if;
  if new.owner_id is distinct from v_owner and new.owner_id is distinct from auth.uid() then
    perform app.dealwright_notify(new.owner_id, new.workspace_id, 'assigned', 'A deal is yours now', new.title, new.id);
  end if;
  return null;
end $$;

create or replace function app.dealwright_complete_activity() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.deal_id is not null then
    new.deal_id := app.dealwright_current('public.dealwright_deals', new.deal_id, new.workspace_id);
  end if;
  return new;
end $$;

create or replace function app.dealwright_forget_activities() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.dealwright_activities a using gone where a.deal_id = gone.id and a.workspace_id = gone.workspace_id;
  return null;
end $$;

create or replace function app.dealwright_correct_copies() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.dealwright_deals set
    contact_name = case when coalesce(contact_name, '') = old.name then new.name else contact_name end,
    contact_email = case when coalesce(contact_email, '') = old.email then new.email else contact_email end
  where contact_id = new.id and workspace_id = new.workspace_id
    and (coalesce(contact_name, '') = old.name and new.name <> old.name or coalesce(contact_email, '') = old.email and new.email <> old.email);
  return null;
end $$;

create or replace function app.dealwright_guard_comment() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.content <> old.content or new.user_id <> old.user_id or new.deal_id <> old.deal_id then
    if old.user_id is distinct from auth.uid() or new.user_id <> old.user_id or new.deal_id <> old.deal_id then
      raise exception 'Only its author can change this comment.' using errcode = '42501';
    end if;
    new.is_edited := true;
  end if;
  return new;
end $$;

create or replace function app.dealwright_notify(
  p_user_id uuid, p_workspace_id uuid, p_type text, p_title text, p_message text, p_deal_id uuid
) returns void language sql security definer set search_path = '' as $$
  insert into public.dealwright_notifications (user_id, workspace_id, type, title, message, deal_id)
  select m.user_id, m.workspace_id, p_type, p_title, coalesce(p_message, ''), p_deal_id from public.workspace_members m
  where m.user_id = p_user_id and m.workspace_id = p_workspace_id and not exists (
    select from public.dealwright_notification_prefs p
    where p.user_id = m.user_id and p.workspace_id = m.workspace_id and p_type = any (p.muted))
$$;

create or replace function app.dealwright_tell_mentioned() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_notify(m.user_id, new.workspace_id, 'mention', 'You were mentioned', left(new.content, 200), new.deal_id)
  from public.workspace_members m join public.profiles p on p.user_id = m.user_id
  where m.workspace_id = new.workspace_id and m.user_id <> new.user_id
    and coalesce(p.display_name, '') <> '' and strpos(lower(new.content), '@' || lower(p.display_name)) > 0;
  return null;
end $$;

create or replace function app.dealwright_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable set search_path = '' as $$select true$$;

create or replace function app.dealwright_write_mail(
  p_deal public.dealwright_deals, p_author_id uuid, p_to text, p_mail jsonb, p_template text
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := trim(p_to);
  v_id uuid;
begin
  if coalesce(v_to, '') !~ '^[^\s@,;<>]+@[^\s@,;<>]+$' then
    raise exception 'This is no e-mail address.' using errcode = 'PT422';
  elsif app.is_suppressed(p_deal.workspace_id, v_to) then
    raise exception 'This address can’t be written to: its mail came back, or its owner asked for no more.' using errcode = 'PT422';
  elsif not exists (
    select from public.workspace_members where workspace_id = p_deal.workspace_id and user_id = p_author_id
      and app.role_rank(role) >= app.role_rank('editor'))
  then
    raise exception 'Whoever this would be sent for may not write for the workspace any more.' using errcode = '42501';
  end if;
  perform public.count_letter(v_to, p_author_id, p_deal.workspace_id, 'deal ' || p_deal.id);
  v_id := app.send_letter('dealwright', p_deal.workspace_id, v_to, p_mail);
  insert into public.dealwright_email_sends (id, workspace_id, deal_id, contact_id, sent_by, to_email, subject, template_name, opens, clicks, replies)
  values (v_id, p_deal.workspace_id, p_deal.id, p_deal.contact_id, p_author_id, v_to, p_mail ->> 'subject', p_template,
    case when p_mail -> 'counts_opens' = 'true' then 0 end, case when p_mail -> 'counts_opens' = 'true' then 0 end,
    case when p_mail -> 'counts_replies' = 'true' then 0 end);
  insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, completed_at, created_by)
  values (p_deal.workspace_id, p_deal.id, 'email', left('Email: ' || (p_mail ->> 'subject'), 1000),
    format(E'To: %s\n\n%s', v_to, p_mail ->> 'plain'), now(), p_author_id);
  perform app.dealwright_count_engagement(p_deal.id);
  return v_id;
end $$;

create or replace function public.dealwright_send_email(
  p_workspace_id uuid, p_deal_id uuid, p_author_id uuid, p_to text, p_mail jsonb, p_template text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare v_deal public.dealwright_deals;
begin
  select * into v_deal from public.dealwright_deals
  where id = app.dealwright_current('public.dealwright_deals', p_deal_id, p_workspace_id) and workspace_id = p_workspace_id and deleted_at is null;
  if v_deal.id is null then raise exception 'This deal is no longer there.' using errcode = 'PT404'; end if;
  return app.dealwright_write_mail(v_deal, p_author_id, p_to, p_mail, p_template);
end $$;

select app.offer('public.dealwright_send_email(uuid,uuid,uuid,text,jsonb,text)', 'service_role');

create or replace function public.dealwright_suppression(p_workspace_id uuid, p_email text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.dealwright_require(p_workspace_id, 'viewer');
  return (
    select jsonb_build_object('reason', reason, 'at', created_at) from public.heraldo_suppressions
    where workspace_id = p_workspace_id and coalesce(expires_at > now(), true)
      and (entry_type, value) in (('email', lower(trim(p_email))), ('domain', split_part(lower(trim(p_email)), '@', 2)))
    order by created_at desc limit 1);
end $$;

select app.offer('public.dealwright_suppression(uuid,text)', 'authenticated');

create or replace function app.dealwright_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_send public.dealwright_email_sends;
begin
  for v in
    select (e ->> 'id')::uuid as id, e ->> 'event' as event, least(coalesce((e ->> 'at')::timestamptz, now()), now()) as at, e ->> 'error' as error,
      case when e ->> 'event' = 'opened' then 'open' when e ->> 'event' = 'clicked' then 'click' when e ->> 'event' = 'replied' then 'reply'
        when e ->> 'event' = 'bounced' or e ->> 'event' = 'failed' and e ? 'bounce' then 'bounce'
        when e ->> 'event' in ('left', 'complained') then 'unsubscribe' end as type,
      jsonb_strip_nulls(jsonb_build_object('url', e ->> 'url')) as metadata
    from jsonb_array_elements(p_events) e
  loop
    update public.dealwright_email_sends set
      status = case when v.event in ('sent', 'failed', 'uncertain', 'dropped', 'bounced') then v.event else status end,
      sent_at = case when v.event = 'sent' then v.at else sent_at end,
      error = coalesce(v.error, error),
      opens = case v.type when 'open' then coalesce(opens, 0) + 1 else opens end,
      clicks = case v.type when 'click' then coalesce(clicks, 0) + 1 else clicks end,
      replies = case v.type when 'reply' then coalesce(replies, 0) + 1 else replies end,
      last_open_at = case v.type when 'open' then greatest(last_open_at, v.at) else last_open_at end
    where id = v.id returning * into v_send;
    continue when v_send.id is null;
    if v.type is not null then
      insert into public.dealwright_email_events (workspace_id, email_send_id, sent_by, event_type, metadata, created_at)
      values (v_send.workspace_id, v_send.id, v_send.sent_by, v.type, v.metadata, v.at);
    end if;
    if v.type in ('reply', 'bounce', 'unsubscribe') then perform app.dealwright_end_runs(v_send.deal_id, 'sequence'); end if;
    if v.type in ('reply', 'bounce') or v.event in ('failed', 'uncertain', 'dropped') then
      perform app.dealwright_notify(v_send.sent_by, v_send.workspace_id, case v.type when 'reply' then 'reply' else 'failed' end,
        case v.type when 'reply' then 'Email reply received' else 'An e-mail did not arrive' end,
        format('%s: %s', v_send.to_email, v_send.subject), v_send.deal_id);
    end if;
    perform app.dealwright_count_engagement(v_send.deal_id);
  end loop;
end $$;

create or replace function app.dealwright_count_engagement(p_deal_id uuid) returns void
language sql security definer set search_path = '' as $$
  insert into public.dealwright_deal_engagement as g (deal_id, workspace_id, score, emails_sent, emails_opened, emails_clicked, emails_replied,
    last_open_at, last_click_at, last_reply_at, updated_at)
  -- Half for being read, the rest for what readers do about it.
  select d.id, d.workspace_id, least(100, round(coalesce(
      50.0 * coalesce(opened, 0) / nullif(sent, 0) + least(20, 40.0 * coalesce(clicked, 0) / nullif(sent, 0))
      + least(30, 90.0 * coalesce(replied, 0) / nullif(sent, 0)), 0)))::int,
    sent, opened, clicked, replied, last_open, last_click, last_reply, now()
  from public.dealwright_deals d cross join lateral (
    select count(*)::int as sent, sum((opens > 0)::int)::int as opened, sum((clicks > 0)::int)::int as clicked, sum(replies)::int as replied
    from public.dealwright_email_sends where deal_id = d.id) s
  cross join lateral (
    select max(e.created_at) filter (where event_type = 'open') as last_open, max(e.created_at) filter (where event_type = 'click') as last_click,
      max(e.created_at) filter (where event_type = 'reply') as last_reply
    from public.dealwright_email_events e join public.dealwright_email_sends m on m.id = e.email_send_id where m.deal_id = d.id) t
  where d.id = p_deal_id and (sent > 0 or exists (select from public.dealwright_deal_engagement where deal_id = d.id))
  on conflict (deal_id) do update set score = excluded.score, emails_sent = excluded.emails_sent, emails_opened = excluded.emails_opened,
    emails_clicked = excluded.emails_clicked, emails_replied = excluded.emails_replied, last_open_at = excluded.last_open_at,
    last_click_at = excluded.last_click_at, last_reply_at = excluded.last_reply_at, updated_at = now()
$$;

create or replace function public.dealwright_merge_contacts(p_primary_id uuid, p_duplicate_ids uuid[]) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_primary public.dealwright_contacts;
  v_count int;
begin
  select * into v_primary from public.dealwright_contacts where id = p_primary_id and deleted_at is null for update;
  if v_primary.id is null then raise exception 'Primary contact not found' using errcode = 'PT404'; end if;
  perform app.dealwright_require(v_primary.workspace_id, 'editor');
  if p_primary_id = any (p_duplicate_ids) then
    raise exception 'A contact can’t be merged into itself.' using errcode = 'PT422';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  update public.dealwright_deals set contact_id = v_primary.id, contact_name = v_primary.name, contact_email = v_primary.email
  where workspace_id = v_primary.workspace_id and contact_id = any (p_duplicate_ids);
  update public.dealwright_email_sends set contact_id = v_primary.id
  where workspace_id = v_primary.workspace_id and contact_id = any (p_duplicate_ids);
  update public.dealwright_contacts set merged_into = v_primary.id
  where workspace_id = v_primary.workspace_id and merged_into = any (p_duplicate_ids);
  update public.dealwright_contacts set deleted_at = now(), merged_into = v_primary.id
  where workspace_id = v_primary.workspace_id and id = any (p_duplicate_ids) and deleted_at is null;
  get diagnostics v_count = row_count;
  perform set_config('app.is_quiet', '', true);
  return v_count;
end $$;

select app.offer('public.dealwright_merge_contacts(uuid,uuid[])', 'authenticated');

create or replace function public.dealwright_merge_deals(p_primary_id uuid, p_duplicate_ids uuid[], p_fields jsonb default '{}') returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_primary public.dealwright_deals;
  v_found uuid[];
  v_table text;
  v_columns text;
begin
  select * into v_primary from public.dealwright_deals where id = p_primary_id and deleted_at is null for update;
  if v_primary.id is null then raise exception 'Primary deal not found' using errcode = 'PT404'; end if;
  perform app.dealwright_require(v_primary.workspace_id, 'editor');
  if p_primary_id = any (p_duplicate_ids) then
    raise exception 'A deal can’t be merged into itself.' using errcode = 'PT422';
  end if;
  select coalesce(array_agg(id), '{}') into v_found from (
    select id from public.dealwright_deals
    where workspace_id = v_primary.workspace_id and id = any (p_duplicate_ids) and deleted_at is null order by id for update) d;
  perform set_config('app.is_quiet', 'on', true);

  foreach v_table in array array['activities', 'deal_comments', 'deal_attachments', 'deal_shares', 'email_sends', 'runs'] loop
    execute format('update public.%I set deal_id = $1 where workspace_id = $2 and deal_id = any ($3)', 'dealwright_' || v_table)
    using v_primary.id, v_primary.workspace_id, v_found;
  end loop;
  insert into public.dealwright_deal_custom_values (deal_id, field_id, workspace_id, value)
  select distinct on (field_id) v_primary.id, field_id, workspace_id, value from public.dealwright_deal_custom_values
  where deal_id = any (v_found) order by field_id, updated_at desc
  on conflict do nothing;
  perform app.dealwright_count_engagement(id) from unnest(v_found || v_primary.id) id;

  select string_agg(quote_ident(key), ', ') into v_columns from jsonb_object_keys(p_fields) key
  where key in ('title', 'value', 'currency', 'company_name', 'company_id', 'contact_id', 'contact_name', 'contact_email', 'priority', 'probability');
  if v_columns is not null then
    execute format('update public.dealwright_deals set (%1$s) = (select %1$s from jsonb_populate_record(null::public.dealwright_deals, $1)) where id = $2', v_columns)
    using p_fields, v_primary.id;
  end if;
  update public.dealwright_deals set merged_into = v_primary.id
  where workspace_id = v_primary.workspace_id and merged_into = any (v_found);
  update public.dealwright_deals set deleted_at = now(), merged_into = v_primary.id where id = any (v_found);
  perform set_config('app.is_quiet', '', true);
  return cardinality(v_found);
end $$;

select app.offer('public.dealwright_merge_deals(uuid,uuid[],jsonb)', 'authenticated');

create or replace function public.dealwright_merge_companies(p_workspace_id uuid, p_name text, p_company_id text, p_duplicate_names text[])
returns int language plpgsql security definer set search_path = '' as $$
declare
  v_deals int;
  v_contacts int;
begin
  perform app.dealwright_require(p_workspace_id, 'editor');
  perform set_config('app.is_quiet', 'on', true);
  update public.dealwright_deals set company_name = p_name, company_id = p_company_id
  where workspace_id = p_workspace_id and company_name = any (p_duplicate_names);
  get diagnostics v_deals = row_count;
  update public.dealwright_contacts set company = p_name, company_id = p_company_id
  where workspace_id = p_workspace_id and company = any (p_duplicate_names);
  get diagnostics v_contacts = row_count;
  perform set_config('app.is_quiet', '', true);
  return v_deals + v_contacts;
end $$;

select app.offer('public.dealwright_merge_companies(uuid,text,text,text[])', 'authenticated');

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
    update public.dealwright_deals set stage_id = v.target, pipeline_id = p_target_id where stage_id = v.source;
    update public.dealwright_activities set stage_id = v.target where workspace_id = v_workspace_id and stage_id = v.source;
    update public.dealwright_stage_triggers set stage_id = v.target where stage_id = v.source;
    update public.dealwright_settings set value = replace(value::text, v.source::text, v.target::text)::jsonb
    where workspace_id = v_workspace_id and strpos(value::text, v.source::text) > 0;
  end loop;
  if exists (select from public.dealwright_deals where pipeline_id = p_source_id and deleted_at is null) then
    raise exception 'A stage that holds deals has no place in the other pipeline yet. Choose one for each.' using errcode = 'PT422';
  end if;
  delete from public.dealwright_deals where pipeline_id = p_source_id;
  delete from public.dealwright_pipelines where id = p_source_id;
  perform set_config('app.is_quiet', '', true);
end $$;

select app.offer('public.dealwright_merge_pipelines(uuid,uuid,jsonb)', 'authenticated');

create or replace function public.dealwright_begin(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  perform app.dealwright_require(p_workspace_id, 'editor');
  perform from public.workspaces where id = p_workspace_id for update;
  if exists (select from public.dealwright_pipelines where workspace_id = p_workspace_id) then return; end if;
  perform app.dealwright_add_pipeline(p_workspace_id, 'Sales');
end $$;

select app.offer('public.dealwright_begin(uuid)', 'authenticated');

create or replace function app.dealwright_add_pipeline(p_workspace_id uuid, p_name text) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  insert into public.dealwright_pipelines (workspace_id, name, position)
  select p_workspace_id, trim(p_name), count(*) from public.dealwright_pipelines where workspace_id = p_workspace_id returning id into v_id;
  insert into public.dealwright_stages (workspace_id, pipeline_id, name, color, position)
  select p_workspace_id, v_id, name, color, n - 1 from unnest(
    array['Lead', 'Qualified', 'Proposal', 'Negotiation', 'Won'],
    array['#64748b', '#3b82f6', '#8b5cf6', '#f59e0b', '#10b981']) with ordinality s (name, color, n);
  return v_id;
end $$;

create or replace function public.dealwright_create_pipeline(p_workspace_id uuid, p_name text) returns uuid
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_require(p_workspace_id, 'admin');
  return app.dealwright_add_pipeline(p_workspace_id, p_name);
end $$;

select app.offer('public.dealwright_create_pipeline(uuid,text)', 'authenticated');

create or replace function public.dealwright_delete_pipeline(p_pipeline_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_workspace_id uuid;
begin
  select workspace_id into v_workspace_id from public.dealwright_pipelines where id = p_pipeline_id for update;
  perform app.dealwright_require(v_workspace_id, 'admin');
  if exists (select from public.dealwright_deals where pipeline_id = p_pipeline_id and deleted_at is null) then
    raise exception 'This pipeline still holds deals. Move or merge them into another one first.' using errcode = 'PT409';
  elsif not exists (select from public.dealwright_pipelines where workspace_id = v_workspace_id and id <> p_pipeline_id) then
    raise exception 'This is the only pipeline.' using errcode = 'PT409';
  end if;
  delete from public.dealwright_deals where pipeline_id = p_pipeline_id;
  delete from public.dealwright_pipelines where id = p_pipeline_id;
end $$;

select app.offer('public.dealwright_delete_pipeline(uuid)', 'authenticated');

create or replace function app.dealwright_currency(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce((
    select value #>> '{}' from public.dealwright_settings
    where workspace_id = p_workspace_id and key = 'currency' and value #>> '{}' ~ '^[A-Z]{3}$'), 'USD')
$$;

create or replace function app.dealwright_rate(p_workspace_id uuid, p_from text, p_to text, p_day date) returns numeric
language sql stable security definer set search_path = '' as $$
  select case when p_from = p_to then 1 else coalesce(
    (select rate from public.dealwright_exchange_rates where workspace_id = p_workspace_id and from_currency = p_from and to_currency = p_to),
    (select 1 / rate from public.dealwright_exchange_rates where workspace_id = p_workspace_id and from_currency = p_to and to_currency = p_from),
    (select 1 / rate from public.ledgra_fx_rates where company_id is null and base_currency = p_to and quote_currency = p_from
      and rate_date <= p_day order by rate_date desc limit 1),
    (select rate from public.ledgra_fx_rates where company_id is null and base_currency = p_from and quote_currency = p_to
      and rate_date <= p_day order by rate_date desc limit 1)
  ) end
$$;

create or replace function public.dealwright_rates(p_workspace_id uuid) returns table (currency text, rate numeric)
language plpgsql security definer set search_path = '' as $$
declare v_base constant text := app.dealwright_currency(p_workspace_id);
begin
  perform app.dealwright_require(p_workspace_id, 'viewer');
  if exists (select from public.dealwright_deals d where d.workspace_id = p_workspace_id and d.currency <> v_base) then
    perform public.schedule_work('dealwright-rates', jsonb_build_object('currency', v_base, 'used',
      (select jsonb_agg(distinct d.currency) from public.dealwright_deals d where d.workspace_id = p_workspace_id)),
      now(), p_workspace_id || ' ' || v_base || ' ' || (now() at time zone 'UTC')::date);
  end if;
  return query select used.currency, app.dealwright_rate(p_workspace_id, used.currency, v_base, current_date)
  from (select distinct d.currency from public.dealwright_deals d where d.workspace_id = p_workspace_id) used
  where app.dealwright_rate(p_workspace_id, used.currency, v_base, current_date) is not null;
end $$;

select app.offer('public.dealwright_rates(uuid)', 'authenticated');

create or replace function app.dealwright_snapshot_of(p_pipeline_id uuid) returns void
language sql security definer set search_path = '' as $$
  with deal as (
    select d.stage_id, d.outcome, d.probability, d.value * coalesce(
      case when d.closed_currency = app.dealwright_currency(d.workspace_id) then d.closed_rate end, r.rate, 0) as value
    from public.dealwright_deals d
    left join lateral (select app.dealwright_rate(d.workspace_id, d.currency, app.dealwright_currency(d.workspace_id), current_date) as rate) r on true
    where d.pipeline_id = p_pipeline_id and d.deleted_at is null
  )
  insert into public.dealwright_pipeline_snapshots (workspace_id, pipeline_id, stage_data, total_deals, total_value, weighted_value,
    open_deals, won_deals, lost_deals, won_value, win_rate)
  select p.workspace_id, p.id, (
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
  on conflict (pipeline_id, snapshot_date) do update set stage_data = excluded.stage_data, total_deals = excluded.total_deals,
    total_value = excluded.total_value, weighted_value = excluded.weighted_value, open_deals = excluded.open_deals,
    won_deals = excluded.won_deals, lost_deals = excluded.lost_deals, won_value = excluded.won_value, win_rate = excluded.win_rate
$$;

create or replace function public.dealwright_snapshot(p_pipeline_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_require((select workspace_id from public.dealwright_pipelines where id = p_pipeline_id), 'editor');
  perform app.dealwright_snapshot_of(p_pipeline_id);
end $$;

select app.offer('public.dealwright_snapshot(uuid)', 'authenticated');

create or replace function app.dealwright_plan_day(p_workspace_id uuid) returns void language sql set search_path = '' as $$
  select public.schedule_work('dealwright-daily', jsonb_build_object('workspace_id', p_workspace_id),
    date_trunc('day', now(), 'UTC') + interval '1 day 5 hours', p_workspace_id || ' ' || (now() at time zone 'UTC')::date)
$$;

create or replace function app.dealwright_plan_days() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_plan_day(new.workspace_id);
  return null;
end $$;

create or replace function public.dealwright_daily(p_workspace_id uuid) returns uuid[]
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return '{}'; end if;
  perform app.dealwright_snapshot_of(id) from public.dealwright_pipelines where workspace_id = p_workspace_id;
  delete from public.dealwright_deals where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '1 day' else interval '90 days' end;
  delete from public.dealwright_contacts where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '1 day' else interval '90 days' end;
  delete from public.dealwright_notifications where workspace_id = p_workspace_id and created_at < now() - interval '90 days';
  perform app.dealwright_plan_day(p_workspace_id);
  return array(
    select p.user_id from public.dealwright_notification_prefs p
    join public.workspace_members m using (user_id, workspace_id)
    where p.workspace_id = p_workspace_id and p.email_digest
      and (p.digest_frequency = 'daily' or extract(isodow from now() at time zone 'UTC') = 1));
end $$;

select app.offer('public.dealwright_daily(uuid)', 'service_role');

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
      from (select a.* from public.dealwright_activities a join own on own.id = a.deal_id
        where a.completed_at is null and a.scheduled_at < current_date + 1 and a.type <> 'stage_change' order by a.scheduled_at limit 20) a))
$$;

select app.offer('public.dealwright_digest(uuid,uuid)', 'service_role');

create or replace function public.dealwright_share_deal(
  p_deal_id uuid, p_title text, p_description text, p_branding jsonb, p_settings jsonb, p_attachment_ids uuid[], p_expires_at timestamptz
) returns text language plpgsql security definer set search_path = '' as $$
declare
  v public.dealwright_deals;
  v_token text;
begin
  select * into v from public.dealwright_deals where id = p_deal_id and deleted_at is null;
  perform app.dealwright_require(v.workspace_id, 'editor');
  insert into public.dealwright_deal_shares (workspace_id, deal_id, title, description, branding, settings, expires_at, deal_snapshot)
  select v.workspace_id, v.id, coalesce(nullif(trim(p_title), ''), v.title || ' — Proposal'), coalesce(p_description, ''),
    jsonb_build_object('companyName', coalesce(v.company_name, ''), 'logoUrl', '', 'accentColor', '#14b8a6') || coalesce(p_branding, '{}'),
    '{"showValue": true, "showTimeline": true, "showDocuments": true, "requireApproval": false, "allowComments": true}' || coalesce(p_settings, '{}'),
    p_expires_at, jsonb_build_object(
      'deal', jsonb_build_object('title', v.title, 'value', v.value, 'currency', v.currency, 'contactName', coalesce(v.contact_name, ''),
        'contactEmail', coalesce(v.contact_email, ''), 'companyName', coalesce(v.company_name, ''), 'probability', v.probability,
        'expectedCloseDate', coalesce(v.expected_close_date::text, ''), 'createdAt', v.created_at, 'notes', coalesce(v.notes, ''),
        'labels', v.labels, 'priority', v.priority, 'outcome', v.outcome),
      'stage', (select jsonb_build_object('name', name, 'color', color, 'order', position) from public.dealwright_stages where id = v.stage_id),
      'stages', (select jsonb_agg(jsonb_build_object('name', name, 'color', color, 'order', position) order by position)
        from public.dealwright_stages where pipeline_id = v.pipeline_id),
      'recentActivities', (select coalesce(jsonb_agg(jsonb_build_object('type', type, 'title', title, 'scheduledAt', scheduled_at) order by scheduled_at desc), '[]')
        from (select * from public.dealwright_activities where deal_id = v.id and workspace_id = v.workspace_id and type <> 'stage_change'
          order by scheduled_at desc limit 20) a),
      'nextSteps', (select coalesce(jsonb_agg(jsonb_build_object('title', title, 'description', description, 'dueDate', scheduled_at, 'completed', false) order by scheduled_at), '[]')
        from (select * from public.dealwright_activities where deal_id = v.id and workspace_id = v.workspace_id and type = 'task' and completed_at is null
          order by scheduled_at limit 10) a),
      'documents', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', file_name, 'size', file_size, 'key', file_key) order by created_at), '[]')
        from public.dealwright_deal_attachments where deal_id = v.id and id = any (p_attachment_ids)))
  returning share_token into v_token;
  return v_token;
end $$;

select app.offer('public.dealwright_share_deal(uuid,text,text,jsonb,jsonb,uuid[],timestamptz)', 'authenticated');

create or replace function app.dealwright_shown(p_share public.dealwright_deal_shares) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_strip_nulls(jsonb_build_object(
    'title', p_share.title, 'description', p_share.description,
    'companyName', p_share.branding ->> 'companyName', 'logoUrl', p_share.branding ->> 'logoUrl', 'accentColor', p_share.branding ->> 'accentColor',
    'value', case when s -> 'showValue' = 'true' then p_share.deal_snapshot #> '{deal,value}' end,
    'currency', case when s -> 'showValue' = 'true' then p_share.deal_snapshot #> '{deal,currency}' end,
    'closeDate', case when s -> 'showTimeline' = 'true' then nullif(p_share.deal_snapshot #>> '{deal,expectedCloseDate}', '') end,
    'nextSteps', case when s -> 'showTimeline' = 'true' then (
      select jsonb_agg(jsonb_build_object('title', n ->> 'title', 'dueDate', n ->> 'dueDate')) from jsonb_array_elements(p_share.deal_snapshot -> 'nextSteps') n) end,
    'documents', case when s -> 'showDocuments' = 'true' then (
      select jsonb_agg(jsonb_build_object('id', d ->> 'id', 'name', d ->> 'name', 'size', d -> 'size')) from jsonb_array_elements(p_share.deal_snapshot -> 'documents') d) end,
    'asksForAnswer', s -> 'requireApproval' = 'true', 'takesComment', s -> 'allowComments' = 'true',
    'answer', case when p_share.approved_at is not null then 'approved' when p_share.rejected_at is not null then 'rejected' end,
    'answeredAt', coalesce(p_share.approved_at, p_share.rejected_at), 'answeredBy', p_share.approved_by))
  from (select p_share.settings as s) settings
$$;

create or replace function public.dealwright_open_share(p_share_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_share public.dealwright_deal_shares;
begin
  update public.dealwright_deal_shares set view_count = view_count + 1, last_viewed_at = now()
  where id = p_share_id and status = 'active' and coalesce(expires_at > now(), true) returning * into v_share;
  if v_share.id is null then return null; end if;
  insert into public.dealwright_deal_share_views (workspace_id, share_id) values (v_share.workspace_id, v_share.id);
  delete from public.dealwright_deal_share_views where id in (
    select id from public.dealwright_deal_share_views where share_id = p_share_id order by created_at desc offset 500);
  return app.dealwright_shown(v_share);
end $$;

select app.offer('public.dealwright_open_share(uuid)', 'service_role');

create or replace function public.dealwright_answer_share(p_share_id uuid, p_name text, p_approves boolean, p_reason text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_share public.dealwright_deal_shares;
begin
  update public.dealwright_deal_shares set
    approved_at = case when p_approves then now() end, approved_by = left(trim(p_name), 200),
    rejected_at = case when not p_approves then now() end,
    rejected_reason = case when not p_approves then nullif(left(trim(p_reason), 2000), '') end
  where id = p_share_id and status = 'active' and coalesce(expires_at > now(), true) and settings -> 'requireApproval' = 'true'
    and approved_at is null and rejected_at is null
  returning * into v_share;
  if v_share.id is null then return null; end if;
  insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, completed_at, created_by)
  values (v_share.workspace_id, v_share.deal_id, 'note', case when p_approves then 'Proposal accepted' else 'Proposal declined' end,
    concat_ws(': ', v_share.approved_by, nullif(left(trim(p_reason), 2000), '')), now(), null);
  perform app.dealwright_notify(v_share.created_by, v_share.workspace_id, 'proposal',
    case when p_approves then 'Your proposal was accepted' else 'Your proposal was declined' end, v_share.title, v_share.deal_id);
  return app.dealwright_shown(v_share);
end $$;

select app.offer('public.dealwright_answer_share(uuid,text,boolean,text)', 'service_role');

create or replace function app.dealwright_start_run(
  p_deal public.dealwright_deals, p_kind text, p_rule_id text, p_name text, p_flow jsonb, p_author_id uuid
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  -- Rules that set each other off come to rest.
  v_round constant int := coalesce(nullif(current_setting('app.round', true), '')::int + 1, 0);
begin
  if v_round > 5 then return null; end if;
  insert into public.dealwright_runs (workspace_id, deal_id, kind, rule_id, name, flow, author_id, round)
  values (p_deal.workspace_id, p_deal.id, p_kind, p_rule_id, coalesce(p_name, ''), p_flow, p_author_id, v_round) returning id into v_id;
  perform app.dealwright_wake_run(v_id, p_deal.id, now());
  return v_id;
end $$;

create or replace function app.dealwright_wake_run(p_run_id uuid, p_deal_id uuid, p_at timestamptz) returns void
language sql security definer set search_path = '' as $$
  select public.schedule_work('dealwright-run', jsonb_build_object('run_id', p_run_id, 'lane', p_deal_id), p_at, null)
$$;

create or replace function app.dealwright_start_rules(p_deal public.dealwright_deals, p_trigger text) returns void
language sql security definer set search_path = '' as $$
  select app.dealwright_start_run(p_deal, 'rule', r ->> 'id', r ->> 'name', r, coalesce(auth.uid(), p_deal.owner_id))
  from public.dealwright_settings s, jsonb_array_elements(app.list(s.value)) r
  where s.workspace_id = p_deal.workspace_id and s.key = 'automations' and r ->> 'trigger' = p_trigger and r -> 'enabled' = 'true'
$$;

create or replace function app.dealwright_start_triggers(p_deal public.dealwright_deals) returns void
language sql security definer set search_path = '' as $$
  select app.dealwright_start_run(p_deal, 'sequence', t.id::text, coalesce(t.sequence_config ->> 'name', 'Stage e-mails'),
    t.sequence_config, coalesce(p_deal.owner_id, t.created_by))
  from public.dealwright_stage_triggers t
  where t.stage_id = p_deal.stage_id and t.workspace_id = p_deal.workspace_id and t.is_active and t.trigger_type = 'email_sequence'
$$;

create or replace function public.dealwright_start_sequence(p_deal_id uuid, p_sequence jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_deal public.dealwright_deals;
begin
  select * into v_deal from public.dealwright_deals where id = p_deal_id and deleted_at is null;
  perform app.dealwright_require(v_deal.workspace_id, 'editor');
  if v_deal.outcome <> 'open' then
    raise exception 'This deal is closed.' using errcode = 'PT422';
  elsif coalesce(v_deal.contact_email, '') !~ '^[^\s@]+@[^\s@]+$' then
    raise exception 'This deal’s contact has no e-mail address yet.' using errcode = 'PT422';
  elsif exists (select from public.dealwright_runs where deal_id = p_deal_id and kind = 'sequence' and status = 'active') then
    raise exception 'This deal already gets a series of e-mails.' using errcode = 'PT409';
  end if;
  return app.dealwright_start_run(v_deal, 'sequence', p_sequence ->> 'id', p_sequence ->> 'name', p_sequence, auth.uid());
end $$;

select app.offer('public.dealwright_start_sequence(uuid,jsonb)', 'authenticated');

create or replace function public.dealwright_stop_sequence(p_deal_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_require((select workspace_id from public.dealwright_deals where id = p_deal_id), 'editor');
  perform app.dealwright_end_runs(p_deal_id, 'sequence');
end $$;

select app.offer('public.dealwright_stop_sequence(uuid)', 'authenticated');

create or replace function app.dealwright_end_runs(p_deal_id uuid, p_kind text) returns void
language sql security definer set search_path = '' as $$
  update public.dealwright_runs set status = 'ended'
  where deal_id = p_deal_id and status = 'active' and (p_kind is null or kind = p_kind)
$$;

create or replace function public.dealwright_settle_run(p_run_id uuid, p_stood_at text, p_act jsonb, p_move jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.dealwright_runs;
  v_deal public.dealwright_deals;
  v_value constant text := p_act ->> 'value';
  v_error text := p_move ->> 'error';
  v_due timestamptz := coalesce((p_move ->> 'due_at')::timestamptz, now());
begin
  select * into v_run from public.dealwright_runs
  where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into v_deal from public.dealwright_deals where id = v_run.deal_id for update;
  perform set_config('app.round', v_run.round::text, true);
  begin
    case p_act ->> 'type'
      when 'change_label' then
        update public.dealwright_deals set labels = array_remove(labels, v_value) || v_value where id = v_deal.id and v_value <> '';
      when 'change_priority' then
        update public.dealwright_deals set priority = v_value where id = v_deal.id;
      when 'move_to_stage' then
        update public.dealwright_deals set stage_id = v_value::uuid where id = v_deal.id and stage_id <> v_value::uuid;
      when 'log_activity' then
        insert into public.dealwright_activities (workspace_id, deal_id, type, title, completed_at, created_by)
        values (v_deal.workspace_id, v_deal.id, 'note', v_value, now(), v_run.author_id);
      when 'send_notification' then
        perform app.dealwright_notify(coalesce(v_deal.owner_id, v_run.author_id), v_deal.workspace_id, 'rule', v_value, v_deal.title, v_deal.id);
      when 'send_email' then
        perform app.dealwright_write_mail(v_deal, v_run.author_id, v_deal.contact_email, p_act -> 'mail', v_run.name);
      else null;
    end case;
  exception
    when sqlstate 'PT429' then
      -- Too many letters for now: this step is done later.
      p_move := jsonb_build_object('next', coalesce(p_act ->> 'step', v_run.step), 'state', 'paused');
      v_due := now() + interval '1 hour';
    when others then
      v_error := sqlerrm;
  end;
  perform set_config('app.round', '', true);

  update public.dealwright_runs set
    step = p_move ->> 'next', woken = case p_move ->> 'state' when 'paused' then 'time' end, due_at = v_due, error = v_error,
    tries = case when p_move ->> 'state' = 'retrying' then tries + 1 else 0 end,
    status = case when v_error is not null and p_move ->> 'state' <> 'retrying' then 'failed'
      when p_move ->> 'next' is null then 'completed' else status end
  where id = p_run_id and status = 'active' returning * into v_run;
  if v_run.status = 'active' and v_due > now() then
    perform app.dealwright_wake_run(v_run.id, v_run.deal_id, v_due);
  elsif v_run.status = 'failed' then
    perform app.dealwright_notify(coalesce(v_run.author_id, v_deal.owner_id), v_deal.workspace_id, 'failed',
      format('“%s” stopped', v_run.name), v_error, v_deal.id);
  end if;
end $$;

select app.offer('public.dealwright_settle_run(uuid,text,jsonb,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger complete before insert or update on public.dealwright_deals
  for each row execute function app.dealwright_complete_deal();
create trigger follow after insert or update on public.dealwright_deals
  for each row execute function app.dealwright_follow_deal();
create trigger pass_on after update on public.dealwright_deals for each row
  when (old.merged_into is not null and new.merged_into = old.merged_into) execute function app.dealwright_pass_on();
create trigger forget_activities after delete on public.dealwright_deals referencing old table as gone
  for each statement execute function app.dealwright_forget_activities();
create trigger plan_days after insert on public.dealwright_pipelines
  for each row execute function app.dealwright_plan_days();
create trigger pass_on after update on public.dealwright_contacts for each row
  when (old.merged_into is not null and new.merged_into = old.merged_into) execute function app.dealwright_pass_on();
create trigger correct_copies after update on public.dealwright_contacts for each row
  when ((old.name, old.email) is distinct from (new.name, new.email)) execute function app.dealwright_correct_copies();
create trigger complete before insert or update of deal_id on public.dealwright_activities
  for each row execute function app.dealwright_complete_activity();
create trigger guard_comment before update on public.dealwright_deal_comments
  for each row when (current_user = 'authenticated') execute function app.dealwright_guard_comment();
create trigger tell_mentioned after insert on public.dealwright_deal_comments
  for each row execute function app.dealwright_tell_mentioned();

select app.open_mail('dealwright', 'app.dealwright_told');
select app.open_folder('dealwright', 'app.dealwright_may_use_files');

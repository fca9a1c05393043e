-- Marketing: what runs by itself, and how people and programs come in.

-- ---------------------------------------------------------------- what programs report

-- The kinds of events that a workspace knows. One that is reported for the first time adds itself.
create table public.heraldo_custom_events (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  key text not null check (key ~ '^[a-z0-9_]+(\.[a-z0-9_]+)*$' and length(key) <= 100),
  description text,
  created_at timestamptz not null default now(),
  unique (workspace_id, key)
);
select app.protect_workspace('public.heraldo_custom_events');

-- Each event as it came in: a purchase, a trial, a ticket. What has an amount is revenue, refunds below zero.
create table public.heraldo_events (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  key text not null,
  email text not null,
  subscriber_id uuid references public.heraldo_subscribers (id) on delete set null,
  amount numeric check (amount between -1e12 and 1e12),
  currency text check (currency ~ '^[A-Z]{3}$'),
  -- The campaign that the sender named, or the one whose link the reader had followed last.
  campaign_id uuid references public.heraldo_campaigns (id) on delete set null,
  properties jsonb not null default '{}' check (jsonb_typeof(properties) = 'object'),
  -- The sender's own id for it, so that one reported twice counts once.
  external_id text check (length(external_id) between 1 and 200),
  occurred_at timestamptz not null default now(),
  created_at timestamptz not null default now(),
  check ((amount is null) = (currency is null)),
  unique (workspace_id, external_id)
);
create index on public.heraldo_events (workspace_id, key, occurred_at desc);
create index on public.heraldo_events (subscriber_id, key);
create index on public.heraldo_events (campaign_id) where amount is not null;
select app.protect_workspace('public.heraldo_events');
revoke insert, update, delete on public.heraldo_events from authenticated;

-- ---------------------------------------------------------------- automations

create table public.heraldo_automations (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null default 'Untitled Automation' check (length(name) <= 500),
  description text,
  status text not null default 'draft' check (status in ('draft', 'active', 'paused')),
  trigger_type text not null default 'form_submit',
  trigger_config jsonb not null default '{}' check (jsonb_typeof(trigger_config) = 'object'),
  nodes jsonb not null default '[]' check (jsonb_typeof(nodes) = 'array' and jsonb_array_length(nodes) <= 200),
  stats jsonb not null default '{"total_entries": 0, "active_contacts": 0, "completed": 0, "conversion_rate": 0}',
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, workspace_id)
);
create index on public.heraldo_automations (workspace_id, created_at desc);
-- What its contacts do is no change of the automation.
create trigger touch before update of name, description, status, trigger_type, trigger_config, nodes
  on public.heraldo_automations for each row execute function app.touch();
select app.protect_workspace('public.heraldo_automations');

-- Each time that a reader passes through an automation.
create table public.heraldo_automation_contacts (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  automation_id uuid not null,
  subscriber_id uuid not null references public.heraldo_subscribers (id) on delete cascade,
  status text not null default 'active' check (status in ('active', 'waiting', 'completed', 'failed', 'exited')),
  -- The id of the step where they stand, so that editing the others moves nobody. None before the first.
  step text,
  -- When they are taken on. None while they haven't confirmed that they want mail.
  due_at timestamptz default now(),
  woken text,
  tries int not null default 0,
  -- How many automations set off each other before this one.
  round int not null default 0,
  error text,
  entered_at timestamptz not null default now(),
  completed_at timestamptz,
  foreign key (automation_id, workspace_id) references public.heraldo_automations (id, workspace_id) on delete cascade
);
create unique index one_at_a_time on public.heraldo_automation_contacts (automation_id, subscriber_id) where status in ('active', 'waiting');
create index on public.heraldo_automation_contacts (automation_id, due_at) where status in ('active', 'waiting');
create index on public.heraldo_automation_contacts (automation_id, entered_at desc, id);
create index on public.heraldo_automation_contacts (subscriber_id);
select app.protect_workspace('public.heraldo_automation_contacts');
revoke insert, update, delete on public.heraldo_automation_contacts from authenticated;

create table public.heraldo_automation_templates (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  description text,
  category text not null default 'engagement',
  difficulty text not null default 'beginner',
  channel text not null default 'email',
  steps jsonb not null default '[]' check (jsonb_typeof(steps) = 'array'),
  estimated_time text,
  avg_performance_score numeric not null default 0,
  use_count int not null default 0,
  tags text[] not null default '{}',
  trigger_type text not null default 'form_submit',
  trigger_config jsonb not null default '{}',
  created_at timestamptz not null default now()
);
create index on public.heraldo_automation_templates (workspace_id);
select app.protect_workspace('public.heraldo_automation_templates');

-- Who is in a segment that an automation waits for, so that each entry is noticed once.
create table app.heraldo_segment_members (
  automation_id uuid not null references public.heraldo_automations (id) on delete cascade,
  subscriber_id uuid not null references public.heraldo_subscribers (id) on delete cascade,
  primary key (automation_id, subscriber_id)
);
create index on app.heraldo_segment_members (subscriber_id);

-- The mails of automations are written like campaigns, and count like them. Nobody sends them by hand.
alter table public.heraldo_campaigns add column is_automatic boolean not null default false;
-- A reader who passes through an automation again gets its mails again.
alter table public.heraldo_sends add column contact_id uuid;
drop index public.once_each;
create unique index once_each on public.heraldo_sends (campaign_id, lower(email), contact_id) nulls not distinct;
create index on public.heraldo_sends (contact_id) where contact_id is not null;

-- ---------------------------------------------------------------- forms, pages and links that are open to everyone

create table public.heraldo_forms (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  type text not null default 'embedded',
  -- The list of field names as JSON text.
  fields text not null default '["email"]' check (jsonb_typeof(fields::jsonb) = 'array'),
  status text not null default 'draft' check (status in ('draft', 'published', 'paused')),
  audience_id uuid,
  -- What it says: heading, text, button, thanks; and its colour.
  texts jsonb not null default '{}' check (jsonb_typeof(texts) = 'object'),
  views int not null default 0,
  submissions int not null default 0,
  conversion_rate numeric generated always as (case when views > 0 then round(submissions * 100.0 / views, 1) else 0 end) stored,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  check (status <> 'published' or audience_id is not null),
  unique (id, workspace_id),
  foreign key (audience_id, workspace_id) references public.heraldo_audiences (id, workspace_id)
);
create index on public.heraldo_forms (workspace_id, created_at desc);
create index on public.heraldo_forms (audience_id);
create trigger touch before update of name, type, fields, status, audience_id, texts
  on public.heraldo_forms for each row execute function app.touch();
select app.protect_workspace('public.heraldo_forms');

create table public.heraldo_landing_pages (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  slug text not null check (slug ~ '^[a-z0-9]+(-[a-z0-9]+)*$' and length(slug) <= 100),
  -- Its public address begins with this, so that two workspaces may choose the same slug.
  code text not null unique default left(translate(encode(sha256(gen_random_uuid()::text::bytea), 'base64'), '+/=', ''), 8),
  template text not null default 'blank',
  -- The list of section types as JSON text, and what each of them says.
  sections text not null default '[]' check (jsonb_typeof(sections::jsonb) = 'array'),
  contents jsonb not null default '[]' check (jsonb_typeof(contents) = 'array'),
  status text not null default 'draft' check (status in ('draft', 'published', 'paused')),
  views int not null default 0,
  conversions int not null default 0,
  conversion_rate numeric generated always as (case when views > 0 then round(conversions * 100.0 / views, 1) else 0 end) stored,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.heraldo_landing_pages (workspace_id, created_at desc);
create trigger touch before update of name, slug, template, sections, contents, status
  on public.heraldo_landing_pages for each row execute function app.touch();
select app.protect_workspace('public.heraldo_landing_pages');

-- Which form a reader came in by, for the automations that wait for it.
alter table public.heraldo_audience_subscribers add column form_id uuid references public.heraldo_forms (id) on delete set null;
create index on public.heraldo_audience_subscribers (form_id) where form_id is not null;

create table public.heraldo_utm_links (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  base_url text not null,
  utm_source text not null,
  utm_medium text not null,
  utm_campaign text not null,
  utm_term text,
  utm_content text,
  full_url text not null check (full_url ~* '^https?://\S+$' and length(full_url) <= 4000),
  short_code text unique default left(translate(encode(sha256(gen_random_uuid()::text::bytea), 'base64'), '+/=', ''), 8),
  campaign_id uuid,
  click_count int not null default 0,
  unique_clicks int not null default 0,
  last_clicked_at timestamptz,
  tags text[] not null default '{}',
  is_active boolean not null default true,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  foreign key (campaign_id, workspace_id) references public.heraldo_campaigns (id, workspace_id) on delete set null (campaign_id)
);
create index on public.heraldo_utm_links (workspace_id, created_at desc);
select app.touches('public.heraldo_utm_links');
select app.protect_workspace('public.heraldo_utm_links');

-- The page writes what these say; what they brought is counted here.
revoke insert, update on public.heraldo_forms, public.heraldo_landing_pages, public.heraldo_utm_links from authenticated;
grant insert (id, workspace_id, name, type, fields, status, audience_id, texts, created_by) on public.heraldo_forms to authenticated;
grant update (name, type, fields, status, audience_id, texts) on public.heraldo_forms to authenticated;
grant insert (id, workspace_id, name, slug, template, sections, contents, status, created_by) on public.heraldo_landing_pages to authenticated;
grant update (name, slug, template, sections, contents, status) on public.heraldo_landing_pages to authenticated;
grant insert (id, workspace_id, name, base_url, utm_source, utm_medium, utm_campaign, utm_term, utm_content, full_url, campaign_id, tags, created_by)
  on public.heraldo_utm_links to authenticated;
grant update (name, campaign_id, tags, is_active) on public.heraldo_utm_links to authenticated;

-- Who came by in an hour, each known only by a digest of their network address.
create table app.heraldo_visits (
  about text not null,
  visitor text not null,
  hour timestamptz not null default date_trunc('hour', now()),
  count int not null default 1,
  primary key (about, visitor, hour)
);
create index on app.heraldo_visits (hour);

-- ---------------------------------------------------------------- receipts and other single mails

create table public.heraldo_transactional_templates (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  slug text not null check (slug ~ '^[a-z0-9]+(-[a-z0-9]+)*$' and length(slug) <= 100),
  subject text not null check (trim(subject) <> ''),
  html text not null check (length(html) <= 500000),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (workspace_id, slug)
);
select app.touches('public.heraldo_transactional_templates');
select app.protect_workspace('public.heraldo_transactional_templates');

create table public.heraldo_transactional_messages (
  -- Also the id of its letter.
  id uuid primary key,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  template_id uuid references public.heraldo_transactional_templates (id) on delete set null,
  template_slug text,
  recipient_email text not null,
  subject text not null,
  status text not null default 'queued',
  external_id text check (length(external_id) between 1 and 200),
  error_message text,
  delivered_at timestamptz,
  opened_at timestamptz,
  clicked_at timestamptz,
  bounced_at timestamptz,
  created_at timestamptz not null default now(),
  unique (workspace_id, external_id)
);
create index on public.heraldo_transactional_messages (workspace_id, created_at desc, id);
create index on public.heraldo_transactional_messages (template_id);
select app.protect_workspace('public.heraldo_transactional_messages');
revoke insert, update, delete on public.heraldo_transactional_messages from authenticated;

-- What a message was filled with, such as a link that opens an account: nobody reads it, and it goes once the mail has.
create table app.heraldo_message_fields (
  message_id uuid primary key references public.heraldo_transactional_messages (id) on delete cascade,
  fields jsonb not null,
  created_at timestamptz not null default now()
);

-- ---------------------------------------------------------------- social posts, planned here and published elsewhere

create table public.heraldo_social_posts (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  platform text not null,
  text text not null default '',
  status text not null default 'draft' check (status in ('draft', 'scheduled')),
  scheduled_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.heraldo_social_posts (workspace_id, created_at desc);
select app.touches('public.heraldo_social_posts');
select app.protect_workspace('public.heraldo_social_posts');

-- An automation writes to thousands at once.
create index on public.mail_letters (mailing_id, due_at) where status = 'waiting';

-- ---------------------------------------------------------------- keys and webhooks

create table public.heraldo_api_keys (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  key_prefix text not null check (length(key_prefix) <= 14),
  key_hash text not null unique check (key_hash ~ '^[0-9a-f]{64}$'),
  scopes text[] not null default '{transactional:send}',
  is_active boolean not null default true,
  calls_per_minute int not null default 600 check (calls_per_minute between 1 and 6000),
  minute timestamptz,
  calls int not null default 0,
  last_used_at timestamptz,
  expires_at timestamptz,
  revoked_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.heraldo_api_keys (workspace_id, created_at desc);
select app.protect_workspace('public.heraldo_api_keys', 'admin', 'admin');
select app.hide_from_held_back('public.heraldo_api_keys');
select app.hide_columns('public.heraldo_api_keys', 'key_hash');
revoke insert, update on public.heraldo_api_keys from authenticated;
grant insert (workspace_id, name, key_prefix, key_hash, scopes, expires_at, created_by) on public.heraldo_api_keys to authenticated;
-- A revoked key stays revoked.
grant update (is_active, revoked_at) on public.heraldo_api_keys to authenticated;
create policy stay_revoked on public.heraldo_api_keys as restrictive for update to authenticated using (true) with check (not is_active);

create table public.heraldo_webhook_endpoints (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  url text not null check (url ~ '^https?://\S+$' and length(url) <= 2000),
  description text,
  events text[] not null default '{}',
  secret text not null check (length(secret) between 16 and 200),
  is_active boolean not null default true,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.heraldo_webhook_endpoints (workspace_id, created_at desc);
select app.touches('public.heraldo_webhook_endpoints');
select app.protect_workspace('public.heraldo_webhook_endpoints', 'admin', 'admin');
select app.hide_from_held_back('public.heraldo_webhook_endpoints');

-- Each attempt to reach an endpoint.
create table public.heraldo_webhook_logs (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  webhook_id uuid not null references public.heraldo_webhook_endpoints (id) on delete cascade,
  event_type text not null,
  request_url text not null,
  request_method text not null default 'POST',
  request_headers jsonb not null default '{}',
  request_body jsonb,
  response_status int,
  response_body text,
  response_time_ms int,
  status text not null,
  attempt_number int not null default 1,
  error_message text,
  created_at timestamptz not null default now()
);
create index on public.heraldo_webhook_logs (workspace_id, created_at desc);
create index on public.heraldo_webhook_logs (webhook_id, created_at desc);
select app.protect_workspace('public.heraldo_webhook_logs', 'admin', 'admin');
select app.hide_from_held_back('public.heraldo_webhook_logs');
revoke insert, update on public.heraldo_webhook_logs from authenticated;

-- What hears of each attempt, for the apps that keep a log of them.
alter table app.webhook_tables add column told text;
-- Where apps keep keys of their own.
create table app.key_tables (app text primary key, key_table text not null);

-- ---------------------------------------------------------------- alerts, and who hears of what

create table public.heraldo_alert_rules (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  metric text not null,
  condition text not null default 'above' check (condition in ('above', 'below')),
  threshold numeric not null check (threshold between 0 and 100),
  severity text not null default 'warning',
  cooldown_minutes int not null default 60 check (cooldown_minutes between 0 and 100000),
  is_enabled boolean not null default true,
  last_triggered_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.heraldo_alert_rules (workspace_id, created_at desc);
select app.protect_workspace('public.heraldo_alert_rules');

create table public.heraldo_alert_notifications (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  severity text not null,
  metric text not null,
  title text not null,
  message text not null,
  current_value numeric,
  threshold_value numeric,
  is_read boolean not null default false,
  created_at timestamptz not null default now()
);
create index on public.heraldo_alert_notifications (workspace_id, created_at desc);
select app.protect_workspace('public.heraldo_alert_notifications');
revoke insert, update on public.heraldo_alert_notifications from authenticated;
grant update (is_read) on public.heraldo_alert_notifications to authenticated;

create table public.heraldo_notification_preferences (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  event_key text not null,
  category text not null,
  email_enabled boolean not null default true,
  in_app_enabled boolean not null default true,
  webhook_enabled boolean not null default false,
  digest_frequency text not null default 'instant',
  threshold_value numeric,
  is_muted boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (workspace_id, user_id, event_key)
);
create index on public.heraldo_notification_preferences (user_id);
select app.touches('public.heraldo_notification_preferences');
select app.protect_personal('public.heraldo_notification_preferences');
create policy in_own_workspace on public.heraldo_notification_preferences as restrictive to authenticated
  using (workspace_id = any ((select app.my_workspaces())::uuid[]));

alter table public.heraldo_notifications
  -- How many times it happened, for what comes by the dozen.
  add column count int not null default 1,
  add column is_shown boolean not null default true,
  add column mail_at timestamptz,
  add column mailed_at timestamptz;
create index on public.heraldo_notifications (user_id, mail_at) where mail_at is not null and mailed_at is null;

alter table public.heraldo_custom_fields add column is_required boolean not null default false;
-- Nobody who comes with a file is welcomed, unless whoever brings them in says so.
alter table public.heraldo_import_jobs
  add column starts_automations boolean not null default false,
  add column error_log jsonb not null default '[]' check (jsonb_typeof(error_log) = 'array' and jsonb_array_length(error_log) <= 100);

select app.announce('public.heraldo_alert_notifications');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.open_webhooks(text,regclass);

drop function test_webhook(text,uuid,uuid);

drop function use_gridmere_key(text);

drop function heraldo_end_import(uuid,integer,integer);

drop function use_dealwright_key(text);

create or replace function app.open_keys(p_app text, p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  insert into app.key_tables (app, key_table) values (p_app, p_table::text);
  execute format('create or replace trigger end_orphaned before update of created_by on %s
    for each row when (new.created_by is null) execute function app.end_orphaned_key()', p_table);
end $$;

create or replace function public.use_api_key(p_app text, p_digest text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_own constant text := (select key_table from app.key_tables where app = p_app);
  v_key jsonb;
  v_over int;
  v record;
begin
  for v in
    select v_own as key_table, 'key_hash = $1 and coalesce((to_jsonb(k) ->> ''is_active'')::boolean, true)' as is_it where v_own is not null
    union all select 'public.api_keys', 'digest = $1 and app = $2'
  loop
    execute format('update %s k set last_used_at = now(), minute = date_trunc(''minute'', now()),
        calls = case when minute = date_trunc(''minute'', now()) then calls + 1 else 1 end
      where %s and coalesce(expires_at > now(), true) returning to_jsonb(k)', v.key_table, v.is_it) into v_key using p_digest, p_app;
    exit when v_key is not null;
  end loop;
  if v_key is null then return null; end if;
  v_over := (v_key ->> 'calls')::int - coalesce(v_key ->> 'calls_per_minute', v_key ->> 'rate_limit_per_min')::int;
  return jsonb_build_object('id', v_key -> 'id', 'workspace_id', v_key -> 'workspace_id', 'scopes', v_key -> 'scopes',
    'permissions', v_key -> 'permissions', 'is_over', v_over > 0, 'is_first_over', v_over = 1);
end $$;

select app.offer('public.use_api_key(text,text)', 'service_role');

create or replace function app.key_tables() returns regclass[] language sql stable set search_path = '' as $$
  select 'public.api_keys'::regclass || array(select key_table::regclass from app.key_tables)
$$;

create or replace function app.waiting_letters(p_most int) returns table (id uuid, mailing_id uuid, email text, due_at timestamptz)
language sql stable set search_path = '' as $$
  select l.* from (select distinct mailing_id from public.mail_letters where status = 'waiting' and due_at <= now()) w
    join public.mailings m on m.id = w.mailing_id and m.status = 'active'
    cross join lateral (
      select id, mailing_id, email, due_at from public.mail_letters l
      where l.mailing_id = m.id and l.status = 'waiting' and l.due_at <= now() order by l.due_at limit p_most
    ) l
$$;

create or replace function public.claim_letters(p_most int, p_per_hour int default null, p_known uuid[] default '{}') returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_hour constant timestamptz := date_trunc('hour', now());
  v_room int := 1000000;
  v_room_for_many int := 1000000;
  v_waiting int;
  v_mailing public.mailings;
  v_letters jsonb;
  v_gone jsonb;
begin
  -- Runners take turns here, or they would count the same room twice.
  perform pg_advisory_xact_lock(hashtext('claim_letters'));

  -- Whoever sent these disappeared. The server may have them, so nobody sends them again unasked.
  perform public.note_letters(lost) from (
    select jsonb_agg(jsonb_build_object('id', id, 'event', 'uncertain',
      'error', 'The connection to the mail server broke off. It may have sent this or not.')) as lost
    from public.mail_letters where status = 'sending' and due_at <= now()
  ) l where lost is not null;

  p_per_hour := least(p_per_hour, app.whole(app.mail_settings() ->> 'rateLimitPerHour'));
  if p_per_hour is not null then
    select p_per_hour - coalesce(sum(count), 0) into v_room from app.mail_counts where key = 'server' and since = v_hour;
    v_room_for_many := v_room - ceil(p_per_hour / 10.0);
  end if;

  select count(*) into v_waiting from app.waiting_letters(p_most);
  if v_waiting < p_most and v_room_for_many > 0 then
    select * into v_mailing from public.mailings m
    where m.has_more and m.status = 'active' and app.room_today(m) > 0 order by m.served_at limit 1;
    if found then
      begin
        execute format('select %s($1, $2)', (select more from app.mail_apps where app = v_mailing.app))
          into v_mailing.has_more using v_mailing.id, least(p_most - v_waiting, v_room_for_many, app.room_today(v_mailing));
      exception when others then
        -- One app's fault must not keep everybody's mail waiting.
        raise warning 'The mailing % was stopped: %', v_mailing.id, sqlerrm;
        update public.mailings set status = 'paused' where id = v_mailing.id;
      end;
      update public.mailings set has_more = v_mailing.has_more, served_at = clock_timestamp() where id = v_mailing.id;
    end if;
  end if;

  -- Someone may have left since this was written.
  loop
    select jsonb_agg(jsonb_build_object('id', l.id, 'event', 'dropped', 'error', 'This address is on the suppression list.')) into v_gone
    from app.waiting_letters(greatest(p_most, 20)) l join public.mailings m on m.id = l.mailing_id
    where m.can_leave and app.is_suppressed(m.workspace_id, l.email) or app.is_blocked(l.email);
    exit when v_gone is null;
    perform public.note_letters(v_gone);
  end loop;

  with next as (
    select l.id, m.can_leave, row_number() over (partition by m.can_leave order by l.due_at) as place,
      row_number() over (partition by m.workspace_id, m.from_email order by l.due_at) as place_today, app.room_today(m) as room_today
    from app.waiting_letters(p_most) l join public.mailings m on m.id = l.mailing_id
  ), chosen as (
    select id from next
    where not can_leave or (place <= v_room_for_many and place_today <= room_today)
    order by can_leave, place limit greatest(least(p_most, v_room), 0)
  ), claimed as (
    update public.mail_letters l
    set status = 'sending', attempts = attempts + 1, due_at = now() + interval '3 minutes'
    from chosen where l.id = chosen.id
    returning l.id, l.mailing_id, l.email, l.fields, l.answers, l.mark
  ), counted as (
    insert into app.mail_counts as c (key, since, count)
    select 'server', v_hour, count(*) from claimed having count(*) > 0
    union all
    select app.domain_key(m), date_trunc('day', now(), 'UTC'), count(*)
    from claimed join public.mailings m on m.id = mailing_id where m.from_email is not null group by 1
    on conflict (key, since) do update set count = c.count + excluded.count
  )
  select jsonb_agg(to_jsonb(claimed)) into v_letters from claimed;

  if v_letters is not null then
    -- Should this runner disappear, another one goes on.
    perform public.wake_mail(now() + interval '1 minute');
    return jsonb_build_object('letters', v_letters, 'mailings', (
      select coalesce(jsonb_agg(to_jsonb(m) || jsonb_build_object('is_proven', exists (
        select from public.mail_senders s
        where s.workspace_id = m.workspace_id and s.proven_at is not null
          and s.address in (lower(m.from_email), split_part(lower(m.from_email), '@', 2))
      ))), '[]')
      from public.mailings m
      where m.id <> all (p_known) and m.id in (select (l ->> 'mailing_id')::uuid from jsonb_array_elements(v_letters) l)
    ));
  end if;
  delete from app.mail_counts where since < now() - interval '2 days';
  return jsonb_build_object('letters', '[]'::jsonb, 'mailings', '[]'::jsonb, 'next', (
    select min(at) from (
      select greatest(l.due_at, now() + interval '1 minute') as at
      from public.mail_letters l join public.mailings m on m.id = l.mailing_id
      where l.status = 'sending' or l.status = 'waiting' and m.status = 'active'
      union all
      -- An app may look through many before it finds the next one who is meant.
      select case when v_room_for_many > 0 and app.room_today(m) > 0 then now() else now() + interval '5 minutes' end
      from public.mailings m where has_more and status = 'active'
    ) t
  ));
end $$;

select app.offer('public.claim_letters(int,int,uuid[])', 'service_role');

create or replace function app.open_webhooks(p_app text, p_table regclass, p_told regproc default null) returns void
language plpgsql set search_path = '' as $$
begin
  insert into app.webhook_tables (app, webhook_table, told) values (p_app, p_table::text, p_told::text);
  execute format('create trigger forget_webhook after delete on %s
    for each row execute function app.forget_webhook()', p_table);
  perform app.hide_columns(p_table, 'secret');
end $$;

create or replace function public.note_attempt(p_delivery_id uuid, p_attempt jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_delivery public.webhook_deliveries;
  v_told text;
begin
  select * into v_delivery from public.webhook_deliveries where id = p_delivery_id;
  select told into v_told from app.webhook_tables where app = v_delivery.app;
  if v_told is not null then execute format('select %s($1, $2)', v_told) using v_delivery, p_attempt; end if;
end $$;

select app.offer('public.note_attempt(uuid,jsonb)', 'service_role');

create or replace function public.test_webhook(
  p_app text, p_workspace_id uuid, p_webhook_id uuid, p_event text default 'test', p_data jsonb default '{"message": "This is a test."}', p_waits boolean default false
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_is_there boolean;
  v_id uuid;
begin
  if p_workspace_id = any (app.my_workspaces('admin')) then
    execute format('select exists (select from %s w where id = $1 and workspace_id = $2)',
      (select webhook_table from app.webhook_tables where app = p_app))
      into v_is_there using p_webhook_id, p_workspace_id;
  end if;
  if v_is_there is not true then
    raise exception 'Only an admin can test this webhook.' using errcode = '42501';
  end if;
  if not p_waits then return app.queue_delivery(p_app, p_workspace_id, p_webhook_id, p_event, p_data); end if;
  insert into public.webhook_deliveries (app, workspace_id, webhook_id, event, payload)
  values (p_app, p_workspace_id, p_webhook_id, p_event, p_data) returning id into v_id;
  return v_id;
end $$;

select app.offer('public.test_webhook(text,uuid,uuid,text,jsonb,boolean)', 'authenticated');

create or replace function app.heraldo_trigger_of(p_automation public.heraldo_automations) returns text
language sql immutable set search_path = '' as $$
  select case when p_automation.trigger_config ->> 'category' = 'drip' then coalesce(p_automation.trigger_config ->> 'trigger', 'subscriber')
    else case p_automation.trigger_type when 'form_submit' then 'form' when 'subscriber_added' then 'subscriber' when 'tag_added' then 'tag'
      when 'custom_event' then 'event' when 'segment_entry' then 'segment' else 'manual' end end
$$;

create or replace function app.heraldo_awaited(p_automation public.heraldo_automations) returns text
language sql immutable set search_path = '' as $$
  select nullif(trim(p_automation.trigger_config ->> case app.heraldo_trigger_of(p_automation)
    when 'form' then 'form_id' when 'subscriber' then 'audience_id' when 'segment' then 'segment_id'
    when 'tag' then 'tag' when 'event' then 'event' end), '')
$$;

create or replace function app.heraldo_asked(p_step jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select case when jsonb_typeof(p_step -> 'config') = 'object' then p_step -> 'config'
    when jsonb_typeof(p_step -> 'data') = 'object' then p_step -> 'data' else '{}' end
$$;

create or replace function app.heraldo_automation_gaps(p_automation public.heraldo_automations) returns table (step text, gap text)
language sql stable security definer set search_path = '' as $$
  with step as (
    select n ->> 'id' as id, n ->> 'type' as type, coalesce(asked ->> 'test', n ->> 'kind') as does, nullif(trim(asked ->> 'value'), '') as value, asked, place
    from jsonb_array_elements(p_automation.nodes) with ordinality s (n, place), app.heraldo_asked(n) asked
  ), whole as (
    select case
      when p_automation.nodes = '[]' then 'Add a step first.'
      when app.heraldo_trigger_of(p_automation) in ('tag', 'event', 'segment') and app.heraldo_awaited(p_automation) is null
        then format('Choose the %s that lets readers in.', app.heraldo_trigger_of(p_automation))
      when app.heraldo_trigger_of(p_automation) = 'segment' then (
        select case when count(*) = 0 then 'The segment that lets readers in no longer exists.'
          else max(app.filter_gap('public.heraldo_subscribers', conditions)) end
        from public.heraldo_segments where workspace_id = p_automation.workspace_id and id::text = app.heraldo_awaited(p_automation))
      when p_automation.trigger_config ->> 'exit_condition' = 'goal' and coalesce(p_automation.trigger_config ->> 'goal', '') = ''
        then 'Choose the event that is its goal.'
      when p_automation.trigger_config ->> 'exit_condition' = 'tag_removed'
        and coalesce(nullif(p_automation.trigger_config ->> 'exit_tag', ''), p_automation.trigger_config ->> 'tag', '') = ''
        then 'Choose the tag whose removal ends it.'
      when exists (select from step where type = 'email') and not exists (select from public.heraldo_settings
        where workspace_id = p_automation.workspace_id and trim(company_name) <> '' and trim(company_address) <> '')
        then 'Every newsletter must say who writes, and from where. Add your company and its postal address in the settings.'
    end as gap
  )
  select null, gap from whole where gap is not null
  union all
  select id, gap from (
    select id, place, case
      when type = 'email' then (
        select case when c.id is null then 'Write this email first.' when trim(coalesce(c.subject, '')) = '' then 'This email has no subject line yet.'
          when jsonb_array_length(app.list(c.content -> 'blocks')) = 0 then 'This email is empty.' end
        from (values (1)) one left join public.heraldo_campaigns c
          on c.id::text = asked ->> 'campaign_id' and c.workspace_id = p_automation.workspace_id and c.is_automatic)
      when type = 'delay' then case when coalesce(asked ->> 'delay_value', '') !~ '^0*[1-9]\d{0,3}$' then 'Say how long to wait.' end
      when type = 'condition' then case
        when does is null or does not in ('opened', 'clicked', 'tag', 'event', 'segment') then 'Choose what is tested.'
        when does in ('tag', 'event', 'segment') and value is null then format('Choose the %s that is tested.', does)
        when does = 'segment' and not exists (select from public.heraldo_segments where workspace_id = p_automation.workspace_id and id::text = value)
          then 'The segment that is tested no longer exists.' end
      when type = 'action' then case
        when does is null or does not in ('add_tag', 'remove_tag', 'set_stage', 'add_to_audience') then 'Choose what is done.'
        when value is null then 'Say which one.'
        when does = 'add_to_audience' and not exists (select from public.heraldo_audiences where workspace_id = p_automation.workspace_id and id::text = value)
          then 'The audience no longer exists.' end
      else format('Nothing here does “%s”.', type)
    end as gap from step
  ) s where gap is not null
$$;

create or replace function public.heraldo_check_automation(p_id uuid) returns table (step text, gap text)
language sql stable security definer set search_path = '' as $$
  select g.* from public.heraldo_automations a, app.heraldo_automation_gaps(a) g where a.id = p_id and a.workspace_id = any (app.my_workspaces())
$$;

select app.offer('public.heraldo_check_automation(uuid)', 'authenticated');

create or replace function app.heraldo_guard_automation() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_gap text;
begin
  -- The canvas finds a step by its id.
  select coalesce(jsonb_agg(case when coalesce(n ->> 'id', '') = '' then n || jsonb_build_object('id', 'step-' || gen_random_uuid()) else n end order by place), '[]')
  into new.nodes from jsonb_array_elements(new.nodes) with ordinality s (n, place) where jsonb_typeof(n) = 'object';
  if (select count(distinct n ->> 'id') < count(*) from jsonb_array_elements(new.nodes) n) then
    raise exception 'Two steps have the same id.' using errcode = '22023';
  end if;
  if tg_op = 'INSERT' then
    new.status := 'draft';
    new.stats := '{"total_entries": 0, "active_contacts": 0, "completed": 0, "conversion_rate": 0}';
    return new;
  end if;
  new.workspace_id := old.workspace_id;
  new.stats := old.stats;
  if new.status = 'active' and (new.status, new.nodes, new.trigger_type, new.trigger_config)
    is distinct from (old.status, old.nodes, old.trigger_type, old.trigger_config) then
    select gap into v_gap from app.heraldo_automation_gaps(new) order by step nulls first limit 1;
    if v_gap is not null then
      raise exception '%', v_gap || case when old.status = 'active' then ' Pause the automation to save it unfinished.' else '' end using errcode = 'PT409';
    end if;
  end if;
  return new;
end $$;

create or replace function app.heraldo_follow_automation() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.nodes <> old.nodes then
    with before as (
      select n ->> 'id' as id, place from jsonb_array_elements(old.nodes) with ordinality s (n, place)
    ), gone as (
      select id, (
        select next.id from before next where next.place > before.place and new.nodes @> jsonb_build_array(jsonb_build_object('id', next.id))
        order by next.place limit 1
      ) as next
      from before where not new.nodes @> jsonb_build_array(jsonb_build_object('id', id))
    )
    update public.heraldo_automation_contacts c set
      step = coalesce(next, step), status = case when next is null then 'completed' else 'active' end, completed_at = case when next is null then now() end,
      woken = null, tries = 0, due_at = now()
    from gone where c.automation_id = new.id and c.step = gone.id and c.status in ('active', 'waiting');
  end if;
  if new.status = 'active' then
    -- Whoever is in the segment already doesn't enter it.
    if old.status <> 'active' or new.trigger_config <> old.trigger_config then perform app.heraldo_watch(new, false); end if;
    perform app.heraldo_wake(new.id, now());
  end if;
  return null;
end $$;

create or replace function app.heraldo_wake(p_automation_id uuid, p_at timestamptz) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.due_work where kind = 'heraldo-automation' and lane = p_automation_id::text and status = 'waiting' and due_at <= p_at) then return; end if;
  update public.due_work set due_at = p_at where kind = 'heraldo-automation' and lane = p_automation_id::text and status = 'waiting';
  if found then notify due_work;
  else perform public.schedule_work('heraldo-automation', jsonb_build_object('automation_id', p_automation_id, 'lane', p_automation_id), p_at);
  end if;
end $$;

create or replace function app.heraldo_enter(p_automation public.heraldo_automations, p_ids uuid[]) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_round constant int := coalesce(nullif(current_setting('app.round', true), '')::int + 1, 0);
  v_entered uuid[];
begin
  if v_round > 5 then return 0; end if;
  with entered as (
    insert into public.heraldo_automation_contacts (workspace_id, automation_id, subscriber_id, round)
    select r.workspace_id, p_automation.id, r.id, v_round from public.heraldo_subscribers r
    where r.id = any (p_ids) and r.workspace_id = p_automation.workspace_id and r.unsubscribed_at is null and r.bounce_type is distinct from 'hard'
    on conflict (automation_id, subscriber_id) where status in ('active', 'waiting') do nothing returning subscriber_id
  )
  select array_agg(subscriber_id) into v_entered from entered;
  if v_entered is null then return 0; end if;
  perform app.heraldo_wake(p_automation.id, now());
  perform app.heraldo_tell_readers(p_automation.workspace_id, '{automation.triggered}', v_entered, app.heraldo_named(p_automation));
  return array_length(v_entered, 1);
end $$;

create or replace function app.heraldo_named(p_automation public.heraldo_automations) returns jsonb language sql immutable set search_path = '' as $$
  select jsonb_build_object('automation', jsonb_build_object('id', p_automation.id, 'name', p_automation.name))
$$;

create or replace function app.heraldo_start(p_workspace_id uuid, p_trigger text, p_what text, p_ids uuid[]) returns void
language sql security definer set search_path = '' as $$
  select app.heraldo_enter(a, p_ids) from public.heraldo_automations a
  where a.workspace_id = p_workspace_id and a.status = 'active' and app.heraldo_trigger_of(a) = p_trigger
    and (app.heraldo_awaited(a) is not distinct from p_what or p_trigger = 'form' and app.heraldo_awaited(a) is null)
    and coalesce(current_setting('app.quiet', true), '') <> 'true'
$$;

create or replace function app.heraldo_leave_for(p_workspace_id uuid, p_ids uuid[], p_reason text, p_what text default null) returns void
language sql security definer set search_path = '' as $$
  update public.heraldo_automation_contacts c set status = case p_reason when 'goal' then 'completed' else 'exited' end,
    completed_at = case p_reason when 'goal' then now() end
  from public.heraldo_automations a
  where a.id = c.automation_id and a.workspace_id = p_workspace_id and c.subscriber_id = any (p_ids) and c.status in ('active', 'waiting')
    and case p_reason when 'left' then true
      when 'goal' then a.trigger_config ->> 'exit_condition' = 'goal' and a.trigger_config ->> 'goal' = p_what
      else a.trigger_config ->> 'exit_condition' = 'tag_removed'
        and coalesce(nullif(a.trigger_config ->> 'exit_tag', ''), a.trigger_config ->> 'tag') = p_what end
$$;

create or replace function app.heraldo_watch(p_automation public.heraldo_automations, p_starts boolean, p_only uuid[] default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_filter jsonb;
  v_new uuid[];
begin
  if app.heraldo_trigger_of(p_automation) <> 'segment' then return; end if;
  select conditions into v_filter from public.heraldo_segments
  where workspace_id = p_automation.workspace_id and id::text = app.heraldo_awaited(p_automation);
  if v_filter is null or app.filter_gap('public.heraldo_subscribers', v_filter) is not null then return; end if;
  v_filter := to_jsonb(app.filter_sql('public.heraldo_subscribers', v_filter));
  -- Whoever has left it can enter it again.
  execute format('delete from app.heraldo_segment_members m using public.heraldo_subscribers r
    where m.automation_id = $1 and r.id = m.subscriber_id and not (%s)', v_filter #>> '{}') using p_automation.id;
  execute format('with added as (
      insert into app.heraldo_segment_members (automation_id, subscriber_id)
      select $1, r.id from public.heraldo_subscribers r
      where r.workspace_id = $2 and r.unsubscribed_at is null and ($3 is null or r.id = any ($3)) and (%s)
      on conflict do nothing returning subscriber_id
    ) select array_agg(subscriber_id) from added', v_filter #>> '{}') into v_new using p_automation.id, p_automation.workspace_id, p_only;
  if p_starts and v_new is not null then perform app.heraldo_enter(p_automation, v_new); end if;
end $$;

create or replace function public.heraldo_enroll_audience(p_automation_id uuid, p_audience_id uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare v_automation public.heraldo_automations;
begin
  select * into v_automation from public.heraldo_automations where id = p_automation_id and workspace_id = any (app.my_workspaces('editor'));
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  if v_automation.status <> 'active' then raise exception 'Switch the automation on first.' using errcode = 'PT409'; end if;
  return app.heraldo_enter(v_automation, array(
    select subscriber_id from public.heraldo_audience_subscribers
    where audience_id = p_audience_id and workspace_id = v_automation.workspace_id and confirmed_at is not null));
end $$;

select app.offer('public.heraldo_enroll_audience(uuid,uuid)', 'authenticated');

create or replace function public.heraldo_take_contacts(p_automation_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_automation public.heraldo_automations;
  v_first public.heraldo_automation_contacts;
  v_standing jsonb;
begin
  select * into v_automation from public.heraldo_automations where id = p_automation_id and status = 'active';
  if not found then return null; end if;
  loop
    select * into v_first from public.heraldo_automation_contacts
    where automation_id = p_automation_id and status in ('active', 'waiting') and due_at <= now() order by due_at limit 1;
    if not found then return null; end if;
    with taken as (
      select c.id, c.step, c.tries, c.woken, c.subscriber_id from public.heraldo_automation_contacts c
      where automation_id = p_automation_id and status in ('active', 'waiting') and due_at <= now()
        and step is not distinct from v_first.step and woken is not distinct from v_first.woken order by due_at limit 1000
    ), held as (
      -- Whoever hasn't confirmed yet that they want mail stands still until they do.
      update public.heraldo_automation_contacts c set status = 'waiting', due_at = null
      from taken join public.heraldo_subscribers r on r.id = taken.subscriber_id
      where c.id = taken.id and taken.step is null
        and exists (select from public.heraldo_audience_subscribers a where a.subscriber_id = r.id and a.confirmed_at is null and a.joined_at = r.created_at)
        and not exists (select from public.heraldo_audience_subscribers a where a.subscriber_id = r.id and a.confirmed_at is not null)
      returning c.id
    )
    select jsonb_agg(jsonb_build_object('id', id, 'step', step, 'tries', tries, 'woken', woken)) into v_standing
    from taken where id not in (select id from held);
    if v_standing is not null then return jsonb_build_object('nodes', v_automation.nodes, 'standing', v_standing); end if;
  end loop;
end $$;

select app.offer('public.heraldo_take_contacts(uuid)', 'service_role');

create or replace function public.heraldo_test_contacts(p_ids uuid[], p_test text, p_value text default null) returns uuid[]
language plpgsql stable security definer set search_path = '' as $$
declare
  v_filter text := 'false';
  v_ids uuid[];
begin
  if p_test = 'segment' then
    select app.filter_sql('public.heraldo_subscribers', conditions) into v_filter from public.heraldo_segments
    where id::text = p_value and workspace_id = (select workspace_id from public.heraldo_automation_contacts where id = p_ids[1]);
    if v_filter is null then raise exception 'The segment that is tested no longer exists.'; end if;
  end if;
  execute format($f$
    select coalesce(array_agg(c.id), '{}') from public.heraldo_automation_contacts c join public.heraldo_subscribers r on r.id = c.subscriber_id
    where c.id = any ($1) and case $2
      when 'tag' then $3 = any (r.tags)
      when 'event' then exists (select from public.heraldo_events e where e.subscriber_id = r.id and e.key = $3)
      when 'segment' then %s
      -- The last mail that they got here.
      else coalesce((
        select clicked_at is not null or $2 = 'opened' and opened_at is not null
        from public.heraldo_sends s where s.contact_id = c.id order by coalesce(sent_at, now()) desc limit 1), false) end $f$, v_filter)
    into v_ids using p_ids, p_test, p_value;
  return v_ids;
end $$;

select app.offer('public.heraldo_test_contacts(uuid[],text,text)', 'service_role');

create or replace function public.heraldo_settle_contacts(p_automation_id uuid, p_act jsonb, p_mailing jsonb, p_moves jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_automation public.heraldo_automations;
  v_move record;
  v_ids uuid[];
  v_round int;
  v_error text;
  v_ended uuid[];
  v_failed int := 0;
  v_count int := 0;
begin
  select * into v_automation from public.heraldo_automations where id = p_automation_id;
  if not found then return 0; end if;
  for v_move in
    select * from jsonb_to_recordset(p_moves) m (ids uuid[], stood_at text, state text, next text, due_at timestamptz, "end" text, error text)
  loop
    select array_agg(id), max(round) into v_ids, v_round from (
      select id, round from public.heraldo_automation_contacts
      where id = any (v_move.ids) and automation_id = p_automation_id and status in ('active', 'waiting')
        and coalesce(step, '') = coalesce(v_move.stood_at, '') and due_at <= now()
      order by id for update) c;
    continue when v_ids is null;
    v_count := v_count + array_length(v_ids, 1);
    v_error := null;
    if v_move.state = 'completed' then
      begin
        perform set_config('app.round', v_round::text, true);
        perform app.heraldo_act(v_automation.workspace_id, p_act, p_mailing, v_ids);
      exception when others then
        v_error := sqlerrm;
      end;
      perform set_config('app.round', '', true);
    end if;

    if v_error is not null then
      -- Done again later, for as long as an outage may last.
      with tried as (
        update public.heraldo_automation_contacts set status = case when tries < 7 then 'waiting' else 'failed' end, tries = tries + 1, error = v_error,
          due_at = now() + interval '1 minute' * power(3, tries), woken = null
        where id = any (v_ids) returning status
      )
      select v_failed + count(*) filter (where status = 'failed') into v_failed from tried;
      continue;
    end if;
    if v_move.state = 'retrying' and exists (select from public.heraldo_automation_contacts where id = any (v_ids) and tries = 0) then
      perform app.heraldo_notify(v_automation.workspace_id, 'automation_error', '%s can''t go on for now',
        format('“%s”: %s It is tried again by itself.', v_automation.name, v_move.error), null, array_length(v_ids, 1));
    end if;
    update public.heraldo_automation_contacts set
      step = coalesce(v_move.next, step), error = v_move.error, due_at = coalesce(v_move.due_at, now()), woken = case v_move.state when 'paused' then 'time' end,
      tries = case v_move.state when 'retrying' then tries + 1 else 0 end,
      status = coalesce(v_move."end", case when v_move.state in ('paused', 'retrying') then 'waiting' else 'active' end),
      completed_at = case when v_move."end" is not null then now() end
    where id = any (v_ids);
    if v_move."end" = 'failed' then v_failed := v_failed + array_length(v_ids, 1); v_error := v_move.error;
    elsif v_move."end" = 'completed' then v_ended := v_ended || v_ids; end if;
  end loop;

  if v_failed > 0 then
    perform app.heraldo_notify(v_automation.workspace_id, 'automation_error', format('“%s” stopped for %s', v_automation.name, v_failed || case v_failed when 1 then ' reader' else ' readers' end), v_error);
  end if;
  if v_ended is not null then
    perform app.heraldo_tell_readers(v_automation.workspace_id, '{automation.completed}',
      array(select subscriber_id from public.heraldo_automation_contacts where id = any (v_ended)), app.heraldo_named(v_automation));
    if not exists (select from public.heraldo_automation_contacts where automation_id = p_automation_id and status in ('active', 'waiting')) then
      perform app.heraldo_notify(v_automation.workspace_id, 'automation_completed', format('“%s”: everybody has come to its end', v_automation.name), null);
    end if;
  end if;
  return v_count;
end $$;

select app.offer('public.heraldo_settle_contacts(uuid,jsonb,jsonb,jsonb)', 'service_role');

create or replace function app.heraldo_act(p_workspace_id uuid, p_act jsonb, p_mailing jsonb, p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_value constant text := p_act ->> 'value';
  v_readers uuid[] := array(select subscriber_id from public.heraldo_automation_contacts where id = any (p_ids));
  v_audience public.heraldo_audiences;
begin
  case p_act ->> 'does'
    when 'send_email' then perform app.heraldo_write_letters(p_workspace_id, (p_act ->> 'campaign_id')::uuid, p_mailing, p_ids);
    when 'add_tag' then update public.heraldo_subscribers set tags = tags || v_value where id = any (v_readers) and v_value <> all (tags);
    when 'remove_tag' then update public.heraldo_subscribers set tags = array_remove(tags, v_value) where id = any (v_readers) and v_value = any (tags);
    when 'set_stage' then update public.heraldo_subscribers set lifecycle_stage = v_value where id = any (v_readers) and lifecycle_stage <> v_value;
    when 'add_to_audience' then
      select * into strict v_audience from public.heraldo_audiences where id::text = v_value and workspace_id = p_workspace_id;
      perform app.heraldo_join(v_audience, v_readers);
    else null;
  end case;
end $$;

create or replace function app.heraldo_write_letters(p_workspace_id uuid, p_campaign_id uuid, p_mailing jsonb, p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_mailing constant uuid := md5(p_campaign_id || p_mailing::text)::uuid;
begin
  select * into strict v_campaign from public.heraldo_campaigns where id = p_campaign_id and workspace_id = p_workspace_id;
  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, from_name, from_email, reply_to, subject, html, footer, pictures)
  select v_mailing, v_campaign.workspace_id, 'heraldo', true, true, true, from_name, from_email, reply_to, subject, html, footer, pictures
  from jsonb_populate_record(null::public.mailings, p_mailing) on conflict (id) do nothing;
  execute format($f$
    with reached as (
      select r.id, r.email, c.id as contact_id from public.heraldo_automation_contacts c join public.heraldo_subscribers r on r.id = c.subscriber_id
      where c.id = any ($1) and %s and app.heraldo_wants(r.id, $2)
    ), send as (
      insert into public.heraldo_sends (workspace_id, campaign_id, subscriber_id, email, contact_id)
      select $3, $4, id, email, contact_id from reached on conflict do nothing returning id, subscriber_id
    )
    insert into public.mail_letters (id, mailing_id, email, fields)
    select send.id, $5, reader.email, app.heraldo_fields(reader, $6)
    from send join public.heraldo_subscribers reader on reader.id = send.subscriber_id $f$, app.heraldo_reached_sql(v_campaign))
    using p_ids, app.heraldo_topics_of(v_campaign), v_campaign.workspace_id, v_campaign.id, v_mailing, app.heraldo_rules_of(v_campaign);
  perform public.wake_mail();
end $$;

create or replace function public.heraldo_plan_automation(p_automation_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_automation public.heraldo_automations;
  v_next timestamptz;
begin
  select * into v_automation from public.heraldo_automations where id = p_automation_id and status = 'active';
  if not found then return; end if;
  select min(due_at) into v_next from public.heraldo_automation_contacts where automation_id = p_automation_id and status in ('active', 'waiting');
  if app.heraldo_trigger_of(v_automation) = 'segment' then v_next := least(v_next, now() + interval '5 minutes'); end if;
  if v_next is not null then perform app.heraldo_wake(p_automation_id, greatest(v_next, now())); end if;
end $$;

select app.offer('public.heraldo_plan_automation(uuid)', 'service_role');

create or replace function public.heraldo_watch_automation(p_automation_id uuid) returns void
language sql security definer set search_path = '' as $$
  select app.heraldo_watch(a, true) from public.heraldo_automations a where id = p_automation_id and status = 'active'
$$;

select app.offer('public.heraldo_watch_automation(uuid)', 'service_role');

create or replace function app.heraldo_count_contacts() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.heraldo_add_to_stats(automation_id, count(*), count(*), 0) from after group by automation_id;
  elsif tg_op = 'DELETE' then
    perform app.heraldo_add_to_stats(automation_id, 0, -count(*), 0) from before where status in ('active', 'waiting') group by automation_id;
  else
    perform app.heraldo_add_to_stats(automation_id, 0, sum(inside), sum(completed)) from (
      select automation_id, (status in ('active', 'waiting'))::int as inside, (status = 'completed')::int as completed from after
      union all
      select automation_id, -(status in ('active', 'waiting'))::int, -(status = 'completed')::int from before
    ) change group by automation_id having (sum(inside), sum(completed)) <> (0, 0);
  end if;
  return null;
end $$;

create or replace function app.heraldo_add_to_stats(p_automation_id uuid, p_entries bigint, p_inside bigint, p_completed bigint) returns void
language sql security definer set search_path = '' as $$
  update public.heraldo_automations a set stats = jsonb_build_object('total_entries', entries, 'active_contacts', greatest(inside, 0),
    'completed', done, 'conversion_rate', case when entries > 0 then round(done * 100.0 / entries, 1) else 0 end)
  from (
    select (stats ->> 'total_entries')::int + p_entries as entries, (stats ->> 'active_contacts')::int + p_inside as inside,
      (stats ->> 'completed')::int + p_completed as done
    from public.heraldo_automations where id = p_automation_id
  ) total where a.id = p_automation_id
$$;

create or replace function public.heraldo_step_counts(p_automation_id uuid) returns table (step text, active int, waiting int, trouble text)
language sql stable set search_path = '' as $$
  select step, (count(*) filter (where status = 'active'))::int, (count(*) filter (where status = 'waiting'))::int, max(error)
  from public.heraldo_automation_contacts where automation_id = p_automation_id and status in ('active', 'waiting') group by step
$$;

select app.offer('public.heraldo_step_counts(uuid)', 'authenticated');

create or replace function public.heraldo_automation_outcomes(p_workspace_id uuid)
returns table (automation_id uuid, entries int, active_now int, completed int, failed int, hours_to_complete numeric)
language sql stable set search_path = '' as $$
  select automation_id, count(*)::int, (count(*) filter (where status in ('active', 'waiting')))::int, (count(*) filter (where status = 'completed'))::int,
    (count(*) filter (where status in ('failed', 'exited')))::int,
    round((avg(extract(epoch from completed_at - entered_at) / 3600) filter (where status = 'completed' and completed_at is not null))::numeric, 1)
  from public.heraldo_automation_contacts where workspace_id = p_workspace_id group by automation_id
$$;

select app.offer('public.heraldo_automation_outcomes(uuid)', 'authenticated');

create or replace function public.heraldo_use_automation_template(p_id uuid) returns void language sql set search_path = '' as $$
  update public.heraldo_automation_templates set use_count = use_count + 1 where id = p_id
$$;

select app.offer('public.heraldo_use_automation_template(uuid)', 'authenticated');

create or replace function app.heraldo_gap(p_campaign public.heraldo_campaigns) returns text
language plpgsql stable security definer set search_path = '' as $$
declare v_review public.heraldo_approvals;
begin
  select * into v_review from public.heraldo_approvals where campaign_id = p_campaign.id order by requested_at desc limit 1;
  return case
    when p_campaign.channel <> 'email' then 'Only email campaigns can be sent.'
    when p_campaign.is_automatic then 'An automation sends this email.'
    when p_campaign.status not in ('draft', 'scheduled', 'sending', 'cancelled') then 'This campaign went out already.'
    when trim(coalesce(p_campaign.subject, '')) = '' then 'Write a subject line first.'
    when jsonb_array_length(app.list(p_campaign.content -> 'blocks')) = 0 then 'Write something first: the email is empty.'
    when not exists (select from public.heraldo_settings where workspace_id = p_campaign.workspace_id
      and trim(company_name) <> '' and trim(company_address) <> '')
      then 'Every newsletter must say who writes, and from where. Add your company and its postal address in the settings.'
    when v_review.status <> 'approved' then 'A review was asked for, and nobody has approved it yet.'
    when v_review.approved_digest <> app.heraldo_reviewed_digest(p_campaign) then 'This changed after it was approved. Ask for another review.'
    else (select app.filter_gap('public.heraldo_subscribers', conditions) from public.heraldo_segments where id = p_campaign.segment_id)
  end;
end $$;

create or replace function public.heraldo_start_campaign(p_campaign_id uuid, p_at timestamptz default null) returns public.heraldo_send_jobs
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.heraldo_campaigns where id = p_campaign_id and workspace_id = any (app.my_workspaces('editor'))) then
    raise exception 'Only editors of this workspace can send its campaigns.' using errcode = '42501';
  end if;
  return app.heraldo_start_sending(p_campaign_id, p_at);
end $$;

select app.offer('public.heraldo_start_campaign(uuid,timestamp with time zone)', 'authenticated');

create or replace function app.heraldo_start_sending(p_campaign_id uuid, p_at timestamptz) returns public.heraldo_send_jobs
language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_job public.heraldo_send_jobs;
  v_gap text;
begin
  select * into v_campaign from public.heraldo_campaigns where id = p_campaign_id for update;
  select * into v_job from public.heraldo_send_jobs
  where campaign_id = p_campaign_id and status in ('queued', 'preparing', 'sending', 'paused');
  if found then return v_job; end if;

  v_gap := coalesce(app.heraldo_gap(v_campaign),
    case when app.heraldo_count_readers(v_campaign) = 0 then 'There is nobody to write to: no reader of this list can be reached.' end);
  if v_gap is not null then raise exception '%', v_gap using errcode = 'PT409'; end if;

  insert into public.heraldo_send_jobs (workspace_id, campaign_id, send_mode, scheduled_at)
  values (v_campaign.workspace_id, p_campaign_id, case when p_at is null then 'now' else 'scheduled' end, p_at) returning * into v_job;
  if p_at is null then
    update public.heraldo_campaigns set status = 'sending', schedule = null where id = p_campaign_id;
  else
    update public.heraldo_campaigns set status = 'scheduled',
      schedule = jsonb_build_object('scheduled_at', p_at, 'send_mode', 'scheduled') where id = p_campaign_id;
    insert into public.heraldo_scheduled_sends (workspace_id, campaign_id, campaign_name, scheduled_at, audience_size)
    values (v_campaign.workspace_id, p_campaign_id, v_campaign.name, p_at, app.heraldo_count_readers(v_campaign))
    on conflict (campaign_id) where status = 'scheduled' do update set scheduled_at = excluded.scheduled_at;
    perform app.heraldo_notify(v_campaign.workspace_id, 'campaign_scheduled', 'Campaign scheduled: ' || v_campaign.name, null, p_campaign_id);
  end if;
  perform public.schedule_work('heraldo-send', jsonb_build_object('job_id', v_job.id), coalesce(p_at, now()), v_job.id::text);
  return v_job;
end $$;

create or replace function public.heraldo_activity_mix(p_workspace_id uuid, p_days int default 7)
returns table (date date, sends int, opens int, clicks int) language sql stable set search_path = '' as $$
  select (at at time zone 'UTC')::date, sum(sent)::int, sum(opens)::int, sum(clicks)::int
  from public.heraldo_counts where workspace_id = p_workspace_id and at >= now() - p_days * interval '1 day'
  group by 1 having sum(sent) + sum(opens) + sum(clicks) > 0 order by 1
$$;

select app.offer('public.heraldo_activity_mix(uuid,int)', 'authenticated');

create or replace function public.heraldo_top_links(p_workspace_id uuid, p_most int default 8)
returns table (url text, clicks int) language sql stable set search_path = '' as $$
  select url, count(*)::int from public.heraldo_link_clicks where workspace_id = p_workspace_id group by url order by 2 desc, url limit least(p_most, 100)
$$;

select app.offer('public.heraldo_top_links(uuid,int)', 'authenticated');

create or replace function public.heraldo_engagement_matrix(p_workspace_id uuid) returns jsonb
language sql stable set search_path = '' as $$
  with open as (
    select extract(isodow from opened_at at time zone 'UTC')::int as day, extract(hour from opened_at at time zone 'UTC')::int as hour, count(*)::int as n
    from public.heraldo_open_events where workspace_id = p_workspace_id and opened_at >= now() - interval '30 days' group by 1, 2
  )
  select jsonb_agg(hours order by day) from (
    select d.day, jsonb_agg(coalesce(n, 0) order by h.hour) as hours
    from generate_series(1, 7) d (day) cross join generate_series(0, 23) h (hour) left join open on open.day = d.day and open.hour = h.hour group by 1
  ) matrix where (select sum(n) from open) >= 10
$$;

select app.offer('public.heraldo_engagement_matrix(uuid)', 'authenticated');

create or replace function public.heraldo_revenue(p_workspace_id uuid, p_from timestamptz default null, p_to timestamptz default null)
returns table (campaign_id uuid, currency text, amount numeric, purchases int) language sql stable set search_path = '' as $$
  select campaign_id, currency, sum(amount), (count(*) filter (where amount > 0))::int
  from public.heraldo_events
  where workspace_id = p_workspace_id and amount is not null
    and (p_from is null or occurred_at >= p_from) and (p_to is null or occurred_at < p_to)
  group by 1, 2 order by 3 desc
$$;

select app.offer('public.heraldo_revenue(uuid,timestamp with time zone,timestamp with time zone)', 'authenticated');

create or replace function public.heraldo_event_figures(p_workspace_id uuid)
returns table (key text, total int, last_at timestamptz, automations int) language sql stable set search_path = '' as $$
  select c.key, coalesce(e.total, 0), e.last_at, (
    select count(*)::int from public.heraldo_automations a
    where a.workspace_id = p_workspace_id and c.key in (a.trigger_config ->> 'event', a.trigger_config ->> 'goal')
  )
  from public.heraldo_custom_events c left join (
    select key, count(*)::int as total, max(occurred_at) as last_at from public.heraldo_events where workspace_id = p_workspace_id group by 1
  ) e on e.key = c.key
  where c.workspace_id = p_workspace_id
$$;

select app.offer('public.heraldo_event_figures(uuid)', 'authenticated');

create or replace function public.heraldo_report_event(p_workspace_id uuid, p_event jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_event public.heraldo_events := jsonb_populate_record(null::public.heraldo_events, p_event);
  v_email constant text := lower(trim(v_event.email));
  v_at constant timestamptz := least(coalesce(v_event.occurred_at, now()), now());
  v_reader uuid;
  v_campaign uuid;
  v_id uuid;
begin
  select id into v_reader from public.heraldo_subscribers where workspace_id = p_workspace_id and lower(email) = v_email limit 1;
  if v_event.campaign_id is not null then
    select id into v_campaign from public.heraldo_campaigns where id = v_event.campaign_id and workspace_id = p_workspace_id;
    if not found then raise exception 'There is no such campaign.' using errcode = 'PT422'; end if;
  else
    select campaign_id into v_campaign from public.heraldo_link_clicks
    where subscriber_id = v_reader and clicked_at between v_at - interval '30 days' and v_at order by clicked_at desc limit 1;
  end if;

  insert into public.heraldo_custom_events (workspace_id, key, name)
  values (p_workspace_id, v_event.key, initcap(translate(v_event.key, '._', '  '))) on conflict (workspace_id, key) do nothing;
  insert into public.heraldo_events (workspace_id, key, email, subscriber_id, amount, currency, campaign_id, properties, external_id, occurred_at)
  values (p_workspace_id, v_event.key, v_email, v_reader, v_event.amount, v_event.currency, v_campaign,
    coalesce(v_event.properties, '{}'), v_event.external_id, v_at)
  on conflict (workspace_id, external_id) do nothing returning id into v_id;
  if v_id is null then
    return (select id from public.heraldo_events where workspace_id = p_workspace_id and external_id = v_event.external_id);
  end if;

  if v_reader is not null then
    -- Whoever reached a goal hears no more of what leads there.
    perform app.heraldo_leave_for(p_workspace_id, array[v_reader], 'goal', v_event.key);
    perform app.heraldo_start(p_workspace_id, 'event', v_event.key, array[v_reader]);
  end if;
  return v_id;
end $$;

select app.offer('public.heraldo_report_event(uuid,jsonb)', 'service_role');

create or replace function app.heraldo_notify(
  p_workspace_id uuid, p_event text, p_title text, p_detail text default null, p_campaign_id uuid default null, p_count int default null
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_known public.heraldo_notifications;
  v_title constant text := case when p_count is null then p_title else format(p_title, p_count) end;
  v_reaches_programs boolean := false;
begin
  for v in
    select m.user_id, coalesce(p.in_app_enabled, app.setting('heraldo', '{}', p_event, 'in_app')::boolean, true) as in_app,
      coalesce(p.email_enabled, app.setting('heraldo', '{}', p_event, 'email')::boolean, false) as by_mail,
      coalesce(p.webhook_enabled, false) as to_programs, coalesce(p.digest_frequency, 'instant') as frequency
    from public.workspace_members m left join public.heraldo_notification_preferences p
      on p.workspace_id = m.workspace_id and p.user_id = m.user_id and p.event_key = p_event
    where m.workspace_id = p_workspace_id and app.role_rank(m.role) >= 2 and not coalesce(p.is_muted, false)
  loop
    v_reaches_programs := v_reaches_programs or v.to_programs;
    continue when not v.in_app and not v.by_mail;
    if p_count is not null then
      update public.heraldo_notifications set count = count + p_count, title = format(p_title, count + p_count)
      where id = (select id from public.heraldo_notifications where user_id = v.user_id and workspace_id = p_workspace_id and kind = p_event
        and detail is not distinct from p_detail and not is_read and mailed_at is null and created_at > now() - interval '1 hour' order by created_at desc limit 1)
      returning * into v_known;
      continue when found;
    end if;
    insert into public.heraldo_notifications (user_id, workspace_id, kind, title, detail, campaign_id, count, is_shown, mail_at)
    values (v.user_id, p_workspace_id, p_event, v_title, p_detail, p_campaign_id,
      coalesce(p_count, 1), v.in_app, case when v.by_mail then app.heraldo_mail_time(v.user_id, v.frequency) end)
    returning * into v_known;
    if v_known.mail_at is not null then
      -- Whatever is due for one person at the same time goes out as one letter.
      perform public.schedule_work('heraldo-notice-mail', jsonb_build_object('user_id', v.user_id, 'lane', v.user_id), v_known.mail_at,
        format('%s %s', v.user_id, v_known.mail_at));
    end if;
  end loop;
  if v_reaches_programs then
    perform app.queue_delivery('heraldo', p_workspace_id, id, 'notification', jsonb_build_object('event', p_event, 'title', v_title, 'detail', p_detail))
    from public.heraldo_webhook_endpoints where workspace_id = p_workspace_id and is_active;
  end if;
end $$;

create or replace function app.heraldo_mail_time(p_user_id uuid, p_frequency text) returns timestamptz
language sql stable security definer set search_path = '' as $$
  select case p_frequency when 'off' then null when 'hourly' then date_trunc('hour', now()) + interval '1 hour'
    else app.mail_time(jsonb_populate_record(null::public.inkseal_notification_preferences, jsonb_build_object('digest_frequency', p_frequency,
      'timezone', coalesce((select timezone from public.inkseal_notification_preferences where user_id = p_user_id limit 1), 'UTC')))) end
$$;

create or replace function app.heraldo_rate(p_workspace_id uuid, p_metric text) returns numeric
language sql stable security definer set search_path = '' as $$
  select case when sum(sent) >= 20 then round(100.0 * case p_metric
      when 'bounce_rate' then sum(bounced) when 'complaint_rate' then sum(complained) when 'unsubscribe_rate' then sum(unsubscribed)
      when 'delivery_rate' then sum(delivered) when 'open_rate' then sum(opened) when 'click_rate' then sum(clicked) end / sum(sent), 2) end
  from public.heraldo_counts, (select case when p_metric in ('open_rate', 'click_rate') then interval '6 hours' else interval '0' end as hours) late
  where workspace_id = p_workspace_id and at > now() - interval '1 day' - hours and at <= now() - hours
$$;

create or replace function public.heraldo_check_alerts(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_rule public.heraldo_alert_rules;
  v_value numeric;
  v_label text;
begin
  for v_rule in
    select * from public.heraldo_alert_rules where workspace_id = p_workspace_id and is_enabled
      and coalesce(last_triggered_at <= now() - cooldown_minutes * interval '1 minute', true) order by created_at for update
  loop
    v_value := app.heraldo_rate(p_workspace_id, v_rule.metric);
    continue when v_value is null or not case v_rule.condition when 'above' then v_value > v_rule.threshold else v_value < v_rule.threshold end;
    v_label := initcap(replace(v_rule.metric, '_', ' '));
    insert into public.heraldo_alert_notifications (workspace_id, severity, metric, title, message, current_value, threshold_value)
    values (p_workspace_id, v_rule.severity, v_rule.metric, v_rule.name,
      format('%s is at %s%% of what was sent within a day, %s the %s%% that you set.', v_label, v_value, v_rule.condition, v_rule.threshold), v_value, v_rule.threshold);
    update public.heraldo_alert_rules set last_triggered_at = now() where id = v_rule.id;
    if v_rule.metric in ('bounce_rate', 'complaint_rate') then
      perform app.heraldo_notify(p_workspace_id, replace(v_rule.metric, 'rate', 'threshold'), v_rule.name, format('%s: %s%%', v_label, v_value));
    end if;
  end loop;
  perform app.heraldo_plan_alerts(p_workspace_id, now() + interval '10 minutes');
end $$;

select app.offer('public.heraldo_check_alerts(uuid)', 'service_role');

create or replace function app.heraldo_plan_alerts(p_workspace_id uuid, p_at timestamptz) returns void
language sql security definer set search_path = '' as $$
  select public.schedule_work('heraldo-alerts', jsonb_build_object('workspace_id', p_workspace_id, 'lane', 'alerts ' || p_workspace_id), p_at)
  where exists (select from public.heraldo_alert_rules where workspace_id = p_workspace_id and is_enabled)
    and exists (select from public.heraldo_counts where workspace_id = p_workspace_id and at > now() - interval '1 day')
    and not exists (select from public.due_work where kind = 'heraldo-alerts' and lane = 'alerts ' || p_workspace_id and status = 'waiting')
$$;

create or replace function app.heraldo_follow_rule() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.heraldo_plan_alerts(new.workspace_id, now());
  return null;
end $$;

create or replace function app.heraldo_follow_sending() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.heraldo_plan_alerts(workspace_id, now() + interval '2 minutes') from (select distinct workspace_id from after) w;
  return null;
end $$;

create or replace function app.heraldo_first_rules() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into public.heraldo_alert_rules (workspace_id, name, metric, threshold, severity, cooldown_minutes) values
    (new.workspace_id, 'Many mails bounce', 'bounce_rate', 5, 'critical', 720),
    (new.workspace_id, 'Readers report spam', 'complaint_rate', 0.3, 'critical', 720);
  return null;
end $$;

create or replace function app.heraldo_report(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := (now() at time zone 'UTC')::date;
  v_now int;
  v_before int;
  v_mark int;
  v_period record;
begin
  select max(total_subscribers) filter (where date = v_today - 1), max(total_subscribers) filter (where date = v_today - 2) into v_now, v_before
  from public.heraldo_subscriber_daily_stats where workspace_id = p_workspace_id;
  select max(mark) into v_mark from unnest('{100,500,1000,5000,10000,50000,100000,500000,1000000}'::int[]) mark where mark <= v_now and mark > v_before;
  if v_mark is not null then
    perform app.heraldo_notify(p_workspace_id, 'subscriber_milestone', format('You have %s readers', to_char(v_mark, 'FM9,999,999')));
  end if;

  for v_period in
    select * from (values ('weekly_digest', 'Last week', v_today - 7, extract(isodow from v_today) = 1),
      ('monthly_report', 'Last month', (v_today - interval '1 month')::date, extract(day from v_today) = 1)) t (event, title, since, is_due) where is_due
  loop
    perform app.heraldo_notify(p_workspace_id, v_period.event, format('%s: %s mails sent', v_period.title, to_char(sum(sent), 'FM999,999,999')),
      format('%s campaigns. %s%% were opened, %s%% clicked, %s%% bounced; %s readers left.', count(distinct campaign_id),
        round(100.0 * sum(opened) / sum(sent), 1), round(100.0 * sum(clicked) / sum(sent), 1), round(100.0 * sum(bounced) / sum(sent), 1), sum(unsubscribed)))
    from public.heraldo_counts where workspace_id = p_workspace_id and at >= v_period.since and at < v_today having sum(sent) > 0;
  end loop;
end $$;

create or replace function app.heraldo_hears(p_workspace_id uuid, p_events text[]) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.heraldo_webhook_endpoints where workspace_id = p_workspace_id and is_active and events && p_events)
$$;

create or replace function app.heraldo_tell_readers(p_workspace_id uuid, p_events text[], p_ids uuid[], p_more jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_event text;
  v_reader jsonb;
begin
  if not app.heraldo_hears(p_workspace_id, p_events) or current_setting('app.quiet', true) = 'true' then return; end if;
  for v_reader in
    select jsonb_build_object('id', id, 'email', email, 'first_name', first_name, 'last_name', last_name, 'tags', tags)
    from public.heraldo_subscribers where id = any (p_ids)
  loop
    foreach v_event in array p_events loop
      perform app.tell_webhooks('heraldo', p_workspace_id, v_event, jsonb_build_object('subscriber', v_reader) || p_more);
    end loop;
  end loop;
end $$;

create or replace function app.heraldo_log_attempt(p_delivery public.webhook_deliveries, p_attempt jsonb) returns void
language sql security definer set search_path = '' as $$
  delete from public.heraldo_webhook_logs where webhook_id = p_delivery.webhook_id and created_at < now() - interval '30 days';
  insert into public.heraldo_webhook_logs (workspace_id, webhook_id, event_type, request_url, request_headers, request_body,
    response_status, response_body, response_time_ms, status, attempt_number, error_message)
  select p_delivery.workspace_id, p_delivery.webhook_id, p_delivery.event, request_url, coalesce(request_headers, '{}'), request_body,
    response_status, left(response_body, 2000), response_time_ms, a.status, p_delivery.attempts, error_message
  from jsonb_populate_record(null::public.heraldo_webhook_logs, p_attempt) a
  where exists (select from public.heraldo_webhook_endpoints where id = p_delivery.webhook_id)
$$;

create or replace function app.heraldo_readers_came() returns trigger language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in select workspace_id, array_agg(id) as ids from after group by 1 loop
    perform app.heraldo_tell_readers(v.workspace_id, '{subscriber.created}', v.ids);
    perform app.heraldo_start(v.workspace_id, 'subscriber', null, v.ids);
  end loop;
  for v in select workspace_id, tag, array_agg(id) as ids from after, unnest(tags) tag group by 1, 2 loop
    perform app.heraldo_start(v.workspace_id, 'tag', v.tag, v.ids);
  end loop;
  return null;
end $$;

create or replace function app.heraldo_readers_changed() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v record;
  -- An import, or a tag that gets another name.
  v_is_quiet constant boolean := coalesce(current_setting('app.quiet', true), '') = 'true';
begin
  for v in
    select n.workspace_id, array_agg(n.id) as ids from before o join after n on n.id = o.id
    where o.unsubscribed_at is null and n.unsubscribed_at is not null group by 1
  loop
    perform app.heraldo_leave_for(v.workspace_id, v.ids, 'left');
    perform app.heraldo_tell_readers(v.workspace_id, '{subscriber.unsubscribed}', v.ids);
    perform app.heraldo_notify(v.workspace_id, 'subscriber_unsubscribed', '%s unsubscribed', null, null, array_length(v.ids, 1));
  end loop;
  if v_is_quiet then return null; end if;

  for v in
    select workspace_id, tag, is_added, array_agg(id) as ids from (
      select n.workspace_id, n.id, tag, true as is_added from before o join after n on n.id = o.id, unnest(n.tags) tag where o.tags <> n.tags and tag <> all (o.tags)
      union all
      select n.workspace_id, n.id, tag, false from before o join after n on n.id = o.id, unnest(o.tags) tag where o.tags <> n.tags and tag <> all (n.tags)
    ) change group by 1, 2, 3
  loop
    if v.is_added then
      perform app.heraldo_tell_readers(v.workspace_id, '{tag.added,subscriber.tag_added}', v.ids, jsonb_build_object('tag', v.tag));
      perform app.heraldo_start(v.workspace_id, 'tag', v.tag, v.ids);
    else
      perform app.heraldo_tell_readers(v.workspace_id, '{tag.removed}', v.ids, jsonb_build_object('tag', v.tag));
      perform app.heraldo_leave_for(v.workspace_id, v.ids, 'tag_removed', v.tag);
    end if;
  end loop;

  for v in
    select n.workspace_id, array_agg(n.id) as ids from before o join after n on n.id = o.id
    where (o.email, o.first_name, o.last_name, o.phone, o.custom_fields) is distinct from (n.email, n.first_name, n.last_name, n.phone, n.custom_fields) group by 1
  loop
    perform app.heraldo_tell_readers(v.workspace_id, '{subscriber.updated}', v.ids);
  end loop;
  return null;
end $$;

create or replace function app.heraldo_readers_joined() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_automation uuid;
begin
  if tg_op = 'UPDATE' then
    for v in
      select n.workspace_id, n.audience_id, n.form_id, array_agg(n.subscriber_id) as ids
      from before o join after n on (n.audience_id, n.subscriber_id) = (o.audience_id, o.subscriber_id)
      where o.confirmed_at is null and n.confirmed_at is not null group by 1, 2, 3
    loop
      perform app.heraldo_welcome(v.workspace_id, v.audience_id, v.form_id, v.ids);
      -- What they had come into already may begin now.
      for v_automation in
        update public.heraldo_automation_contacts set due_at = now()
        where subscriber_id = any (v.ids) and status = 'waiting' and due_at is null returning automation_id
      loop
        perform app.heraldo_wake(v_automation, now());
      end loop;
    end loop;
  else
    for v in select workspace_id, audience_id, form_id, array_agg(subscriber_id) as ids from after where confirmed_at is not null group by 1, 2, 3 loop
      perform app.heraldo_welcome(v.workspace_id, v.audience_id, v.form_id, v.ids);
    end loop;
  end if;
  return null;
end $$;

create or replace function app.heraldo_welcome(p_workspace_id uuid, p_audience_id uuid, p_form_id uuid, p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.heraldo_start(p_workspace_id, 'subscriber', p_audience_id::text, p_ids);
  if p_form_id is not null then perform app.heraldo_start(p_workspace_id, 'form', p_form_id::text, p_ids); end if;
end $$;

create or replace function app.heraldo_sends_changed() returns trigger language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    select n.workspace_id, event, n.campaign_id, c.name, array_agg(n.subscriber_id) as ids
    from before o join after n on n.id = o.id join public.heraldo_campaigns c on c.id = n.campaign_id, lateral (values
      ('campaign.opened', o.opened_at is null and n.opened_at is not null), ('campaign.clicked', o.clicked_at is null and n.clicked_at is not null),
      ('campaign.bounced', o.bounced_at is null and n.bounced_at is not null)) t (event, is_new)
    where is_new group by 1, 2, 3, 4
  loop
    perform app.heraldo_tell_readers(v.workspace_id, array[v.event], v.ids, jsonb_build_object('campaign', jsonb_build_object('id', v.campaign_id, 'name', v.name)));
  end loop;
  return null;
end $$;

create or replace function public.heraldo_add_reader(p_workspace_id uuid, p_reader jsonb, p_audience_id uuid default null) returns public.heraldo_subscribers
language plpgsql security definer set search_path = '' as $$
declare
  v_new constant public.heraldo_subscribers := jsonb_populate_record(null::public.heraldo_subscribers, p_reader);
  v_reader public.heraldo_subscribers;
  v_audience public.heraldo_audiences;
begin
  if p_audience_id is not null then
    select * into v_audience from public.heraldo_audiences where id = p_audience_id and workspace_id = p_workspace_id;
    if not found then raise exception 'There is no such audience.' using errcode = 'PT422'; end if;
  end if;
  select * into v_reader from public.heraldo_subscribers where workspace_id = p_workspace_id and lower(email) = lower(trim(v_new.email)) limit 1 for update;
  if found then
    update public.heraldo_subscribers set first_name = coalesce(v_new.first_name, first_name), last_name = coalesce(v_new.last_name, last_name),
      phone = coalesce(v_new.phone, phone), tags = tags || array(select t from unnest(v_new.tags) t where t <> all (tags)),
      custom_fields = custom_fields || coalesce(v_new.custom_fields, '{}')
    where id = v_reader.id returning * into v_reader;
  else
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, tags, custom_fields)
    values (p_workspace_id, lower(trim(v_new.email)), v_new.first_name, v_new.last_name, v_new.phone, coalesce(v_new.tags, '{}'), coalesce(v_new.custom_fields, '{}'))
    returning * into v_reader;
  end if;
  if v_audience.id is not null then perform app.heraldo_join(v_audience, array[v_reader.id]); end if;
  return v_reader;
end $$;

select app.offer('public.heraldo_add_reader(uuid,jsonb,uuid)', 'service_role');

create or replace function public.heraldo_write_campaign(p_workspace_id uuid, p_values jsonb, p_id uuid default null) returns public.heraldo_campaigns
language plpgsql security definer set search_path = '' as $$
declare
  v public.heraldo_campaigns;
  v_new public.heraldo_campaigns;
begin
  if p_id is not null then
    select * into v from public.heraldo_campaigns where id = p_id and workspace_id = p_workspace_id and channel = 'email' and not is_automatic for update;
    if not found then raise exception 'There is no such campaign.' using errcode = 'PT404'; end if;
    if v.status not in ('draft', 'scheduled') or v.sent_at is not null then
      raise exception 'This campaign is on its way already. Duplicate it to write another.' using errcode = 'PT409';
    end if;
  end if;
  v_new := jsonb_populate_record(v, p_values);
  if p_id is null then
    insert into public.heraldo_campaigns (workspace_id, name, subject, preheader, content, audience_id, segment_id, tags)
    values (p_workspace_id, v_new.name, v_new.subject, v_new.preheader, coalesce(v_new.content, '{"blocks": []}'), v_new.audience_id, v_new.segment_id, coalesce(v_new.tags, '{}'))
    returning * into v;
  else
    update public.heraldo_campaigns set name = v_new.name, subject = v_new.subject, preheader = v_new.preheader, content = v_new.content,
      audience_id = v_new.audience_id, segment_id = v_new.segment_id, tags = v_new.tags
    where id = p_id returning * into v;
  end if;
  return v;
end $$;

select app.offer('public.heraldo_write_campaign(uuid,jsonb,uuid)', 'service_role');

create or replace function public.heraldo_send_by_key(p_workspace_id uuid, p_campaign_id uuid, p_at timestamptz default null) returns public.heraldo_send_jobs
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.heraldo_campaigns where id = p_campaign_id and workspace_id = p_workspace_id) then
    raise exception 'There is no such campaign.' using errcode = 'PT404';
  end if;
  return app.heraldo_start_sending(p_campaign_id, p_at);
end $$;

select app.offer('public.heraldo_send_by_key(uuid,uuid,timestamp with time zone)', 'service_role');

create or replace function public.heraldo_send_message(p_workspace_id uuid, p_template text, p_to text, p_fields jsonb, p_external_id text default null)
returns public.heraldo_transactional_messages language plpgsql security definer set search_path = '' as $$
declare
  v_template public.heraldo_transactional_templates;
  v_message public.heraldo_transactional_messages;
begin
  select * into v_message from public.heraldo_transactional_messages where workspace_id = p_workspace_id and external_id = p_external_id;
  if found then return v_message; end if;
  select * into v_template from public.heraldo_transactional_templates where workspace_id = p_workspace_id and slug = p_template;
  if not found then raise exception 'There is no template “%”.', p_template using errcode = 'PT422'; end if;
  -- These go to customers who wait for them; only how often one address gets any is bounded.
  perform public.count_letter(p_to, null, p_workspace_id, 'message ' || p_workspace_id, 10000);
  insert into public.heraldo_transactional_messages (id, workspace_id, template_id, template_slug, recipient_email, subject, external_id)
  values (gen_random_uuid(), p_workspace_id, v_template.id, v_template.slug, lower(trim(p_to)), v_template.subject, p_external_id)
  on conflict (workspace_id, external_id) do nothing returning * into v_message;
  if v_message.id is null then return public.heraldo_send_message(p_workspace_id, p_template, p_to, p_fields, p_external_id); end if;
  insert into app.heraldo_message_fields (message_id, fields) values (v_message.id, p_fields);
  perform app.heraldo_write_message(v_message, v_template);
  return v_message;
end $$;

select app.offer('public.heraldo_send_message(uuid,text,text,jsonb,text)', 'service_role');

create or replace function app.heraldo_write_message(p_message public.heraldo_transactional_messages, p_template public.heraldo_transactional_templates) returns void
language plpgsql security definer set search_path = '' as $$
declare v_mailing uuid;
begin
  -- Every message with the same text and sender belongs to one mailing.
  select md5(concat_ws(' ', p_template.id, p_template.subject, p_template.html, s.sender_name, s.sender_email, s.reply_to))::uuid into v_mailing
  from (values (1)) one left join public.heraldo_settings s on s.workspace_id = p_message.workspace_id;
  insert into public.mailings (id, workspace_id, app, is_automatic, is_followed, from_name, from_email, reply_to, subject, html)
  select v_mailing, p_message.workspace_id, 'heraldo-receipts', true, true, coalesce(nullif(s.sender_name, ''), nullif(s.company_name, '')), nullif(s.sender_email, ''),
    nullif(s.reply_to, ''), p_template.subject, p_template.html
  from (values (1)) one left join public.heraldo_settings s on s.workspace_id = p_message.workspace_id
  on conflict (id) do nothing;
  insert into public.mail_letters (id, mailing_id, email, fields)
  select p_message.id, v_mailing, p_message.recipient_email, fields from app.heraldo_message_fields where message_id = p_message.id
  on conflict (id) do update set status = 'waiting', due_at = now(), attempts = 0, error = null, mailing_id = excluded.mailing_id, fields = excluded.fields;
  perform public.wake_mail();
end $$;

create or replace function public.heraldo_retry_message(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_message public.heraldo_transactional_messages;
  v_template public.heraldo_transactional_templates;
begin
  update public.heraldo_transactional_messages set status = 'queued', error_message = null
  where id = p_id and status in ('failed', 'uncertain') and workspace_id = any (app.my_workspaces('editor')) returning * into v_message;
  if not found then raise exception 'Only a message that failed can be sent again, by an editor.' using errcode = '42501'; end if;
  select * into v_template from public.heraldo_transactional_templates where id = v_message.template_id;
  if not found or not exists (select from app.heraldo_message_fields where message_id = p_id) then
    raise exception 'What this message was filled with is no longer kept. Have your program send it again.' using errcode = 'PT409';
  end if;
  perform app.heraldo_write_message(v_message, v_template);
end $$;

select app.offer('public.heraldo_retry_message(uuid)', 'authenticated');

create or replace function app.heraldo_messages_told(p_events jsonb) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.heraldo_transactional_messages m set
    status = case when event in ('sent', 'failed', 'uncertain', 'bounced') then event else status end,
    error_message = coalesce(e ->> 'error', error_message),
    delivered_at = case when event = 'sent' then now() when event <> 'bounced' then delivered_at end,
    opened_at = coalesce(opened_at, case when event = 'opened' then now() end), clicked_at = coalesce(clicked_at, case when event = 'clicked' then now() end),
    bounced_at = coalesce(bounced_at, case when event = 'bounced' or event = 'failed' and e ? 'bounce' then now() end)
  from (select (e ->> 'id')::uuid as id, e ->> 'event' as event, e from jsonb_array_elements(p_events) e) told
  where m.id = told.id;
  delete from app.heraldo_message_fields f using public.heraldo_transactional_messages m where m.id = f.message_id and m.status = 'sent'
    and m.id in (select (e ->> 'id')::uuid from jsonb_array_elements(p_events) e);
end $$;

create or replace function public.heraldo_message_figures(p_workspace_id uuid)
returns table (template_id uuid, template_slug text, total int, delivered int, opened int, clicked int, bounced int, failed int, delivery_rate numeric, open_rate numeric, click_rate numeric)
language sql stable set search_path = '' as $$
  select (array_agg(template_id order by created_at desc))[1], template_slug, count(*)::int, count(delivered_at)::int, count(opened_at)::int, count(clicked_at)::int, count(bounced_at)::int,
    (count(*) filter (where status = 'failed'))::int, round(100.0 * count(delivered_at) / count(*), 1),
    round(100.0 * count(opened_at) / greatest(count(delivered_at), 1), 1), round(100.0 * count(clicked_at) / greatest(count(delivered_at), 1), 1)
  from public.heraldo_transactional_messages where workspace_id = p_workspace_id and template_slug is not null group by template_slug order by 3 desc, 2
$$;

select app.offer('public.heraldo_message_figures(uuid)', 'authenticated');

create or replace function app.heraldo_fields(p_reader public.heraldo_subscribers, p_rules jsonb) returns jsonb
language plpgsql stable set search_path = '' as $$
declare
  -- "company" is who writes, unless the workspace keeps its readers' companies under that name.
  v_fields jsonb := coalesce((
      select jsonb_build_object('company', company_name) from public.heraldo_settings s where workspace_id = p_reader.workspace_id
        and not exists (select from public.heraldo_custom_fields where workspace_id = s.workspace_id and name = 'company')
    ), '{}') || p_reader.custom_fields || jsonb_strip_nulls(jsonb_build_object('email', p_reader.email,
    'first_name', p_reader.first_name, 'last_name', p_reader.last_name, 'phone', p_reader.phone));
  v_rule public.heraldo_dynamic_content_rules;
  v_holds boolean;
begin
  for v_rule in select * from jsonb_populate_recordset(null::public.heraldo_dynamic_content_rules, p_rules) loop
    execute format('select %s from (select ($1).*) r', app.condition_sql('public.heraldo_subscribers', jsonb_build_object(
      'field', v_rule.condition_field, 'operator', v_rule.condition_operator, 'value', v_rule.condition_value)))
      into v_holds using p_reader;
    v_fields := v_fields || jsonb_build_object('rule ' || v_rule.id,
      case when v_holds and v_rule.is_active then v_rule.match_content ->> 'text' else v_rule.default_content ->> 'text' end);
  end loop;
  return v_fields;
end $$;

create or replace function app.heraldo_finish(p_job_id uuid, p_has_more boolean) returns void
language plpgsql security definer set search_path = '' as $$
declare v_job public.heraldo_send_jobs;
begin
  if p_has_more or exists (select from public.mail_letters where mailing_id = p_job_id and status in ('waiting', 'sending')) then return; end if;
  update public.heraldo_send_jobs set status = 'completed', completed_at = now(), total_recipients = processed, error_message = null
  where id = p_job_id and status = 'sending' returning * into v_job;
  if not found then return; end if;
  update public.mailings set status = 'ended', has_more = false where id = p_job_id;
  update public.heraldo_campaigns set status = 'sent', sent_at = now() where id = v_job.campaign_id;
  perform app.heraldo_tell(v_job.campaign_id, v_job.created_by, 'sent', 'Campaign sent',
    format('%s of %s readers got it.', v_job.sent, v_job.processed));
  perform app.tell_webhooks('heraldo', v_job.workspace_id, 'campaign.sent', jsonb_build_object('campaign', jsonb_build_object('id', id, 'name', name), 'sent', v_job.sent))
  from public.heraldo_campaigns where id = v_job.campaign_id;
end $$;

create or replace function app.heraldo_tell(p_campaign_id uuid, p_user_id uuid, p_kind text, p_title text, p_detail text) returns void
language sql security definer set search_path = '' as $$
  select app.heraldo_notify(workspace_id, 'campaign_' || p_kind, format('%s: %s', p_title, name), p_detail, id)
  from public.heraldo_campaigns where id = p_campaign_id and p_kind <> 'review';
  insert into public.heraldo_notifications (user_id, workspace_id, kind, title, detail, campaign_id)
  select p_user_id, workspace_id, p_kind, format('%s: %s', p_title, name), p_detail, id
  from public.heraldo_campaigns where id = p_campaign_id and p_kind = 'review' and p_user_id is not null;
  insert into public.heraldo_activity_feed (workspace_id, event_type, campaign_name, detail)
  select workspace_id, p_kind, name, coalesce(p_detail, p_title) from public.heraldo_campaigns where id = p_campaign_id;
$$;

create or replace function public.heraldo_retry_sends(p_ids uuid[]) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_error public.heraldo_send_errors;
  v_count int := 0;
begin
  for v_error in
    select * from public.heraldo_send_errors
    where id = any (p_ids) and workspace_id = any (app.my_workspaces('editor')) and status in ('pending', 'failed') order by id for update
  loop
    if v_error.retry_count >= v_error.max_retries then continue; end if;
    update public.mail_letters l set status = 'waiting', due_at = now(), attempts = 0, error = null, fields = coalesce(l.fields, (
      select app.heraldo_fields(r, coalesce(j.rules, app.heraldo_rules_of(c))) from public.heraldo_sends s join public.heraldo_subscribers r on r.id = s.subscriber_id
      join public.heraldo_campaigns c on c.id = s.campaign_id left join public.heraldo_send_jobs j on j.id = l.mailing_id where s.id = l.id))
    where l.id = v_error.id and l.status in ('uncertain', 'failed');
    continue when not found;
    update public.mailings set status = 'active' where status = 'ended' and id = (select mailing_id from public.mail_letters where id = v_error.id);
    update public.heraldo_send_errors set status = 'retrying', retry_count = retry_count + 1, last_retry_at = now() where id = v_error.id;
    v_count := v_count + 1;
  end loop;
  if v_count = 0 then
    raise exception 'Nothing was sent again: each letter has a limit of retries.' using errcode = 'PT409';
  end if;
  perform public.wake_mail();
  return v_count;
end $$;

select app.offer('public.heraldo_retry_sends(uuid[])', 'authenticated');

create or replace function app.heraldo_join(p_audience public.heraldo_audiences, p_subscriber_ids uuid[]) returns int
language plpgsql set search_path = '' as $$
declare v_count int;
begin
  insert into public.heraldo_audience_subscribers (audience_id, workspace_id, subscriber_id, confirmed_at)
  select p_audience.id, p_audience.workspace_id, id, case when not p_audience.double_optin then now() end
  from public.heraldo_subscribers where id = any (p_subscriber_ids) and workspace_id = p_audience.workspace_id
  on conflict do nothing;
  get diagnostics v_count = row_count;
  if p_audience.double_optin and v_count > 0 then
    perform app.heraldo_confirm_mailing(p_audience, true);
    perform public.wake_mail();
  end if;
  return v_count;
end $$;

create or replace function app.heraldo_confirm_mailing(p_audience public.heraldo_audiences, p_has_more boolean) returns void
language sql security definer set search_path = '' as $$
  insert into public.mailings (id, workspace_id, app, is_automatic, has_more, from_name, from_email, subject, html, footer)
  select p_audience.id, p_audience.workspace_id, 'heraldo-confirm', true, p_has_more, nullif(s.sender_name, ''), nullif(s.sender_email, ''),
    'Please confirm your subscription',
    '<p>Hello,</p><p>you were added to “{{audience}}”. Please confirm that you want these emails:</p><p><a href="{{page_url}}">Yes, send them to me</a></p><p>If not, do nothing: this list won''t write to you.</p>',
    nullif(concat_ws(E'\n', nullif(s.company_name, ''), nullif(s.company_address, '')), '')
  from (values (1)) one left join public.heraldo_settings s on s.workspace_id = p_audience.workspace_id
  on conflict (id) do update set has_more = mailings.has_more or p_has_more, status = 'active'
$$;

create or replace function public.heraldo_import_rows(
  p_workspace_id uuid, p_job jsonb, p_columns text[], p_mode text, p_rows jsonb, p_job_id uuid default null, p_audience_id uuid default null
) returns table (job_id uuid, imported int, updated int) language plpgsql security definer set search_path = '' as $$
declare
  v_ids uuid[];
  v_imported int;
  v_updated int;
  v_audience public.heraldo_audiences;
  v_is_quiet boolean;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can import readers.' using errcode = '42501';
  end if;
  if jsonb_array_length(p_rows) > 500 then raise exception 'These are too many rows at once.' using errcode = 'PT413'; end if;
  job_id := p_job_id;
  if job_id is null then
    insert into public.heraldo_import_jobs (workspace_id, name, source, file_name, file_size, audience_name, tag_imports, total_rows, created_by, starts_automations)
    select p_workspace_id, coalesce(name, file_name, 'Import'), coalesce(source, 'csv'), file_name, coalesce(file_size, 0),
      (select a.name from public.heraldo_audiences a where a.id = p_audience_id), coalesce(tag_imports, '{}'), coalesce(total_rows, 0), auth.uid(), coalesce(starts_automations, false)
    from jsonb_populate_record(null::public.heraldo_import_jobs, p_job) returning id into job_id;
  elsif not exists (select from public.heraldo_import_jobs where id = p_job_id and workspace_id = p_workspace_id and status = 'processing') then
    raise exception 'This import has ended.' using errcode = 'PT409';
  end if;
  -- Old customers in a file aren't welcomed as new ones, unless whoever brings them in says so.
  v_is_quiet := not (select starts_automations from public.heraldo_import_jobs where id = job_id);
  perform set_config('app.quiet', v_is_quiet::text, true);

  with row as (
    select distinct on (email) * from (
      select lower(trim(email)) as email, first_name, last_name, phone, tags, custom_fields
      from jsonb_to_recordset(p_rows) as r (email text, first_name text, last_name text, phone text, tags text[], custom_fields jsonb)) r
  ), changed as (
    update public.heraldo_subscribers s set
      first_name = case when 'first_name' = any (p_columns) and (p_mode = 'overwrite' or row.first_name <> '') then nullif(row.first_name, '') else s.first_name end,
      last_name = case when 'last_name' = any (p_columns) and (p_mode = 'overwrite' or row.last_name <> '') then nullif(row.last_name, '') else s.last_name end,
      phone = case when 'phone' = any (p_columns) and (p_mode = 'overwrite' or row.phone <> '') then nullif(row.phone, '') else s.phone end,
      tags = case when p_mode = 'overwrite' and 'tags' = any (p_columns) then coalesce(row.tags, '{}')
        else s.tags || array(select t from unnest(row.tags) t where t <> all (s.tags)) end,
      custom_fields = s.custom_fields || coalesce(row.custom_fields, '{}')
    from row where s.workspace_id = p_workspace_id and lower(s.email) = row.email and p_mode <> 'skip'
    returning s.id
  ), added as (
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, tags, custom_fields)
    select p_workspace_id, email, nullif(first_name, ''), nullif(last_name, ''), nullif(phone, ''), coalesce(tags, '{}'), coalesce(custom_fields, '{}')
    from row where not exists (select from public.heraldo_subscribers s where s.workspace_id = p_workspace_id and lower(s.email) = row.email)
    on conflict do nothing returning id
  )
  select (select count(*) from added), (select count(*) from changed), array(select id from added union all select id from changed)
  into v_imported, v_updated, v_ids;

  if p_audience_id is not null then
    select * into v_audience from public.heraldo_audiences where id = p_audience_id and workspace_id = p_workspace_id;
    -- Also those who were here before, which the way of the import doesn't change.
    perform app.heraldo_join(v_audience, array(
      select s.id from public.heraldo_subscribers s join jsonb_to_recordset(p_rows) as r (email text) on lower(s.email) = lower(trim(r.email))
      where s.workspace_id = p_workspace_id)) where v_audience.id is not null;
  end if;
  if v_is_quiet then
    perform app.heraldo_watch(a, false, v_ids) from public.heraldo_automations a where a.workspace_id = p_workspace_id and a.status = 'active';
    perform set_config('app.quiet', '', true);
  end if;
  imported := v_imported + v_updated;
  updated := v_updated;
  update public.heraldo_import_jobs j set imported = j.imported + v_imported + v_updated, updated = j.updated + v_updated,
    duplicates = j.duplicates + jsonb_array_length(p_rows) - v_imported - v_updated where id = job_id;
  return next;
end $$;

select app.offer('public.heraldo_import_rows(uuid,jsonb,text[],text,jsonb,uuid,uuid)', 'authenticated');

create or replace function public.heraldo_end_import(p_job_id uuid, p_skipped int, p_errors int, p_error_log jsonb default '[]') returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.heraldo_import_jobs set skipped = p_skipped, errors = p_errors, error_log = app.list(p_error_log),
    status = case when p_errors > 0 then 'completed_with_errors' else 'completed' end
  where id = p_job_id and workspace_id = any (app.my_workspaces('editor')) and status = 'processing';
end $$;

select app.offer('public.heraldo_end_import(uuid,int,int,jsonb)', 'authenticated');

create or replace function public.heraldo_daily(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_segment public.heraldo_segments;
  v_rule public.heraldo_engagement_rules;
  v_count int;
begin
  insert into public.heraldo_subscriber_daily_stats (workspace_id, date, total_subscribers, new_subscribers, unsubscribes)
  select p_workspace_id, d.day, count(*) filter (where created_at < d.day + 1 and coalesce(unsubscribed_at >= d.day + 1, true)),
    count(*) filter (where created_at >= d.day and created_at < d.day + 1),
    count(*) filter (where unsubscribed_at >= d.day and unsubscribed_at < d.day + 1)
  from (select (now() at time zone 'UTC')::date - 1 as day) d left join public.heraldo_subscribers s on s.workspace_id = p_workspace_id
  group by d.day on conflict (workspace_id, date) do nothing;

  for v_segment in select * from public.heraldo_segments where workspace_id = p_workspace_id and is_smart loop
    execute format('select count(*) from public.heraldo_subscribers r where r.workspace_id = $1 and r.unsubscribed_at is null and %s',
      app.filter_sql('public.heraldo_subscribers', v_segment.conditions)) into v_count using p_workspace_id;
    update public.heraldo_segments set match_count = v_count, last_refreshed_at = now() where id = v_segment.id;
  end loop;

  for v_rule in select * from public.heraldo_engagement_rules where workspace_id = p_workspace_id and is_active loop
    perform app.heraldo_run_rule(v_rule);
  end loop;

  perform app.heraldo_report(p_workspace_id);
  -- Whoever never confirmed isn't waited for any longer.
  update public.heraldo_automation_contacts set status = 'exited'
  where workspace_id = p_workspace_id and status = 'waiting' and due_at is null and entered_at < now() - interval '30 days';
  delete from app.heraldo_visits where hour < now() - interval '30 days';
  delete from app.heraldo_message_fields where created_at < now() - interval '7 days';

  perform app.heraldo_plan(p_workspace_id) where exists (select from public.heraldo_subscribers where workspace_id = p_workspace_id);
end $$;

select app.offer('public.heraldo_daily(uuid)', 'service_role');

create or replace function public.heraldo_save_choices(p_letter_id uuid, p_choices jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace uuid;
  v_email text;
  v_reader uuid;
begin
  select m.workspace_id, lower(l.email) into v_workspace, v_email
  from public.mail_letters l join public.mailings m on m.id = l.mailing_id where l.id = p_letter_id;
  select id into v_reader from public.heraldo_subscribers where workspace_id = v_workspace and lower(email) = v_email limit 1;
  -- Both come from the owner of the address alone.
  if (p_choices ->> 'back')::boolean or (p_choices ->> 'confirm')::boolean then
    delete from public.heraldo_suppressions where workspace_id = v_workspace and entry_type = 'email' and value = v_email and source = 'reader';
    update public.heraldo_subscribers set unsubscribed_at = null, lifecycle_stage = 'reactivated' where id = v_reader and unsubscribed_at is not null;
  end if;
  if (p_choices ->> 'confirm')::boolean then
    update public.heraldo_audience_subscribers set confirmed_at = now()
    where subscriber_id = v_reader and confirmed_at is null and audience_id = (select mailing_id from public.mail_letters where id = p_letter_id);
  end if;
  if p_choices ? 'frequency' or p_choices ? 'categories' or p_choices ? 'email_enabled' then
    insert into public.heraldo_subscriber_preferences as p (subscriber_id, workspace_id, email_enabled, sms_enabled, push_enabled, frequency, categories)
    select v_reader, v_workspace, coalesce((p_choices ->> 'email_enabled')::boolean, true), coalesce((p_choices ->> 'sms_enabled')::boolean, true),
      coalesce((p_choices ->> 'push_enabled')::boolean, true), p_choices ->> 'frequency',
      case when jsonb_typeof(p_choices -> 'categories') = 'array' then array(select jsonb_array_elements_text(p_choices -> 'categories')) end
    where v_reader is not null
    on conflict (subscriber_id) do update set email_enabled = excluded.email_enabled, sms_enabled = excluded.sms_enabled,
      push_enabled = excluded.push_enabled, frequency = excluded.frequency, categories = excluded.categories, updated_at = now();
  end if;
end $$;

select app.offer('public.heraldo_save_choices(uuid,jsonb)', 'service_role');

create or replace function public.heraldo_change_tag(p_workspace_id uuid, p_from text, p_to text default null) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := nullif(trim(p_to), '');
  v_count int;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can do that.' using errcode = '42501';
  end if;
  if v_to = p_from then return 0; end if;
  -- A tag by another name is no new one.
  perform set_config('app.quiet', 'true', true);
  update public.heraldo_subscribers set tags = case when v_to is null or v_to = any (tags) then array_remove(tags, p_from) else array_replace(tags, p_from, v_to) end
  where id in (select id from public.heraldo_subscribers where workspace_id = p_workspace_id and tags @> array[p_from] limit 300);
  get diagnostics v_count = row_count;
  return v_count;
end $$;

select app.offer('public.heraldo_change_tag(uuid,text,text)', 'authenticated');

create or replace function app.heraldo_count_visit(p_about text, p_visitor text) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  insert into app.heraldo_visits as v (about, visitor) values (p_about, p_visitor)
  on conflict (about, visitor, hour) do update set count = v.count + 1 returning count into v_count;
  return v_count;
end $$;

create or replace function app.heraldo_form_for_visitors(p_form public.heraldo_forms) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('id', p_form.id, 'type', p_form.type, 'texts', p_form.texts,
    'company', coalesce(nullif((select company_name from public.heraldo_settings where workspace_id = p_form.workspace_id), ''), w.name),
    'fields', (
      select coalesce(jsonb_agg(jsonb_build_object('name', f.name, 'label', c.label, 'type', c.field_type, 'options', c.options, 'is_required', f.name = 'email' or coalesce(c.is_required, false)) order by place), '[]')
      from jsonb_array_elements_text(p_form.fields::jsonb) with ordinality f (name, place)
        left join public.heraldo_custom_fields c on c.workspace_id = p_form.workspace_id and c.name = f.name
      where c.id is not null or f.name in ('email', 'first_name', 'last_name', 'phone')))
  from public.workspaces w where w.id = p_form.workspace_id and p_form.status = 'published'
$$;

create or replace function public.heraldo_open_form(p_id uuid, p_visitor text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_form public.heraldo_forms;
begin
  select * into v_form from public.heraldo_forms where id = p_id and status = 'published';
  if not found then return null; end if;
  -- A program that asks again and again is no crowd.
  if app.heraldo_count_visit('form ' || p_id, p_visitor) <= 10 then update public.heraldo_forms set views = views + 1 where id = p_id; end if;
  return app.heraldo_form_for_visitors(v_form);
end $$;

select app.offer('public.heraldo_open_form(uuid,text)', 'service_role');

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
  if app.heraldo_count_visit('forms', p_visitor) > 20 or app.heraldo_count_visit('form ' || p_id || ' sent', 'anybody') > 3000 then
    raise exception 'Too many sign-ups from here. Please try again in an hour.' using errcode = 'PT429', detail = 'throttled';
  end if;
  if coalesce(v_email, '') !~ '^[^\s@<>,;"]+@[^\s@<>,;"]+\.[^\s@<>,;"]+$' or length(v_email) > 254 then
    raise exception 'Please enter your email address.' using errcode = 'PT422', detail = 'email';
  end if;
  select field ->> 'label' into v_missing from jsonb_array_elements(app.heraldo_form_for_visitors(v_form) -> 'fields') field
  where (field ->> 'is_required')::boolean and trim(coalesce(p_values ->> (field ->> 'name'), '')) = '' limit 1;
  if v_missing is not null then raise exception 'Please fill in “%”.', v_missing using errcode = 'PT422'; end if;
  select * into v_audience from public.heraldo_audiences where id = v_form.audience_id;

  select * into v_reader from public.heraldo_subscribers where workspace_id = v_form.workspace_id and lower(email) = v_email limit 1 for update;
  if not found then
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, custom_fields)
    select v_form.workspace_id, v_email, left(nullif(trim(p_values ->> 'first_name'), ''), 200), left(nullif(trim(p_values ->> 'last_name'), ''), 200),
      left(nullif(trim(p_values ->> 'phone'), ''), 50), (
        select coalesce(jsonb_object_agg(c.name, left(p_values ->> c.name, 1000)), '{}') from public.heraldo_custom_fields c
        where c.workspace_id = v_form.workspace_id and v_form.fields::jsonb ? c.name and trim(p_values ->> c.name) <> '')
    returning * into v_reader;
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

create or replace function app.heraldo_ask_to_confirm(p_audience public.heraldo_audiences, p_email text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.heraldo_suppressions where workspace_id = p_audience.workspace_id and source <> 'reader' and coalesce(expires_at > now(), true)
      and (entry_type, value) in (('email', p_email), ('domain', split_part(p_email, '@', 2)))) then return; end if;
  perform public.count_letter(p_email, null, p_audience.workspace_id, 'audience ' || p_audience.id, 10000);
  perform app.heraldo_confirm_mailing(p_audience, false);
  insert into public.mail_letters (mailing_id, email, fields) values (p_audience.id, p_email, jsonb_build_object('audience', p_audience.name));
  perform public.wake_mail();
exception when sqlstate 'PT429' then
  -- They have been asked several times already, which nobody else learns here.
  null;
end $$;

create or replace function public.heraldo_open_page(p_code text, p_visitor text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_page public.heraldo_landing_pages;
begin
  select * into v_page from public.heraldo_landing_pages where code = p_code and status = 'published';
  if not found then return null; end if;
  if app.heraldo_count_visit('page ' || v_page.id, p_visitor) <= 10 then update public.heraldo_landing_pages set views = views + 1 where id = v_page.id; end if;
  return jsonb_build_object('name', v_page.name, 'code', v_page.code, 'sections', v_page.sections::jsonb, 'contents', v_page.contents,
    'forms', (
      select coalesce(jsonb_agg(app.heraldo_form_for_visitors(f)), '[]') from public.heraldo_forms f
      where f.workspace_id = v_page.workspace_id and f.status = 'published' and f.id::text in (select c ->> 'form_id' from jsonb_array_elements(v_page.contents) c)));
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
  v_is_new := not exists (select from app.heraldo_visits where about = 'link ' || v_link.id and visitor = p_visitor);
  if app.heraldo_count_visit('link ' || v_link.id, p_visitor) <= 10 then
    update public.heraldo_utm_links set click_count = click_count + 1, unique_clicks = unique_clicks + v_is_new::int, last_clicked_at = now() where id = v_link.id;
  end if;
  return v_link.full_url;
end $$;

select app.offer('public.heraldo_follow_link(text,text)', 'service_role');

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
  "heraldo": {
    "campaign_sent": {
      "email": true,
      "in_app": true
    },
    "campaign_scheduled": {
      "email": false,
      "in_app": true
    },
    "campaign_failed": {
      "email": true,
      "in_app": true
    },
    "new_subscriber": {
      "email": false,
      "in_app": true
    },
    "subscriber_unsubscribed": {
      "email": false,
      "in_app": true
    },
    "subscriber_milestone": {
      "email": true,
      "in_app": true
    },
    "bounce_threshold": {
      "email": true,
      "in_app": true
    },
    "complaint_threshold": {
      "email": true,
      "in_app": true
    },
    "reputation_drop": {
      "email": true,
      "in_app": true
    },
    "automation_error": {
      "email": true,
      "in_app": true
    },
    "automation_completed": {
      "email": false,
      "in_app": true
    },
    "weekly_digest": {
      "email": true,
      "in_app": false
    },
    "monthly_report": {
      "email": true,
      "in_app": false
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

create trigger guard_automation before insert or update on public.heraldo_automations
  for each row when (current_user = 'authenticated') execute function app.heraldo_guard_automation();
create trigger follow_automation after update of status, nodes, trigger_type, trigger_config on public.heraldo_automations
  for each row execute function app.heraldo_follow_automation();
create trigger count_entered after insert on public.heraldo_automation_contacts
  referencing new table as after for each statement execute function app.heraldo_count_contacts();
create trigger count_moved after update on public.heraldo_automation_contacts
  referencing old table as before new table as after for each statement execute function app.heraldo_count_contacts();
create trigger count_removed after delete on public.heraldo_automation_contacts
  referencing old table as before for each statement execute function app.heraldo_count_contacts();

create trigger tell_came after insert on public.heraldo_subscribers
  referencing new table as after for each statement execute function app.heraldo_readers_came();
create trigger tell_changed after update on public.heraldo_subscribers
  referencing old table as before new table as after for each statement execute function app.heraldo_readers_changed();
create trigger tell_joined after insert on public.heraldo_audience_subscribers
  referencing new table as after for each statement execute function app.heraldo_readers_joined();
create trigger tell_confirmed after update on public.heraldo_audience_subscribers
  referencing old table as before new table as after for each statement execute function app.heraldo_readers_joined();
create trigger tell_programs after update on public.heraldo_sends
  referencing old table as before new table as after for each statement execute function app.heraldo_sends_changed();

create trigger follow_rule after insert or update of is_enabled on public.heraldo_alert_rules
  for each row when (new.is_enabled) execute function app.heraldo_follow_rule();
create trigger follow_sending after insert on public.heraldo_counts
  referencing new table as after for each statement execute function app.heraldo_follow_sending();
create trigger first_rules after insert on public.heraldo_settings for each row execute function app.heraldo_first_rules();
insert into public.heraldo_alert_rules (workspace_id, name, metric, threshold, severity, cooldown_minutes)
select workspace_id, name, metric, threshold, 'critical', 720 from public.heraldo_settings,
  (values ('Many mails bounce', 'bounce_rate', 5), ('Readers report spam', 'complaint_rate', 0.3)) t (name, metric, threshold);

select app.open_webhooks('heraldo', 'public.heraldo_webhook_endpoints', 'app.heraldo_log_attempt');
select app.open_keys('heraldo', 'public.heraldo_api_keys');
select app.open_keys('gridmere', 'public.gridmere_api_keys');
select app.open_keys('dealwright', 'public.dealwright_api_keys');
select app.open_mail('heraldo-receipts', 'app.heraldo_messages_told');

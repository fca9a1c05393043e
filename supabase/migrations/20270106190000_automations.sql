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
alter table public.heraldo_import_jobs add column starts_automations boolean not null default false;

select app.announce('public.heraldo_alert_notifications');

-- Marketing: readers, what is written to them, and what became of it.

-- ---------------------------------------------------------------- readers

create table public.heraldo_subscribers (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  email text not null check (email = trim(email) and email ~ '^[^\s@]+@[^\s@]+$'),
  first_name text,
  last_name text,
  phone text,
  tags text[] not null default '{}',
  custom_fields jsonb not null default '{}' check (jsonb_typeof(custom_fields) = 'object'),
  engagement_score numeric not null default 0 check (engagement_score between 0 and 100),
  lifecycle_stage text not null default 'new',
  bounce_type text,
  subscribed_at timestamptz not null default now(),
  unsubscribed_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (workspace_id, email)
);
create index on public.heraldo_subscribers (workspace_id, id);
create index on public.heraldo_subscribers (workspace_id, lower(email));
create index on public.heraldo_subscribers (workspace_id, created_at desc, id);
select app.touches('public.heraldo_subscribers');
select app.protect_workspace('public.heraldo_subscribers');

create table public.heraldo_audiences (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  description text,
  double_optin boolean not null default false,
  tags text[] not null default '{}',
  subscriber_count int not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, workspace_id)
);
create index on public.heraldo_audiences (workspace_id);
select app.touches('public.heraldo_audiences');
select app.protect_workspace('public.heraldo_audiences');

create table public.heraldo_audience_subscribers (
  audience_id uuid not null,
  subscriber_id uuid not null references public.heraldo_subscribers (id) on delete cascade,
  workspace_id uuid not null,
  joined_at timestamptz not null default now(),
  -- Empty while a list that asks for it waits for the reader's own word.
  confirmed_at timestamptz default now(),
  primary key (audience_id, subscriber_id),
  foreign key (audience_id, workspace_id) references public.heraldo_audiences (id, workspace_id) on delete cascade
);
create index on public.heraldo_audience_subscribers (subscriber_id);
select app.protect_workspace('public.heraldo_audience_subscribers');
-- Added by a function, which asks the reader first where the list wants that.
revoke insert, update on public.heraldo_audience_subscribers from authenticated;

create table public.heraldo_segments (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  description text,
  -- Counted anew by itself.
  is_smart boolean not null default true,
  conditions jsonb not null default '{"logic": "and", "conditions": []}',
  match_count int,
  last_refreshed_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, workspace_id)
);
create index on public.heraldo_segments (workspace_id);
select app.touches('public.heraldo_segments');
select app.protect_workspace('public.heraldo_segments');

-- What a reader chose on the page that each letter links to.
create table public.heraldo_subscriber_preferences (
  subscriber_id uuid primary key references public.heraldo_subscribers (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  email_enabled boolean not null default true,
  sms_enabled boolean not null default true,
  push_enabled boolean not null default true,
  frequency text,
  -- Their topics; null while they never chose.
  categories text[],
  updated_at timestamptz not null default now()
);
create index on public.heraldo_subscriber_preferences (workspace_id);
select app.protect_workspace('public.heraldo_subscriber_preferences');
revoke insert, update, delete on public.heraldo_subscriber_preferences from authenticated;

create table public.heraldo_custom_fields (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (name ~ '^[a-z0-9_]+$'),
  label text not null check (trim(label) <> ''),
  field_type text not null default 'text',
  options text[],
  used_by_count int not null default 0,
  created_at timestamptz not null default now(),
  unique (workspace_id, name)
);
select app.protect_workspace('public.heraldo_custom_fields');

create table public.heraldo_import_jobs (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null,
  status text not null default 'processing',
  source text not null default 'csv',
  file_name text,
  file_size bigint not null default 0,
  audience_name text,
  tag_imports text[] not null default '{}',
  total_rows int not null default 0,
  imported int not null default 0,
  updated int not null default 0,
  duplicates int not null default 0,
  skipped int not null default 0,
  errors int not null default 0,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.heraldo_import_jobs (workspace_id);
select app.touches('public.heraldo_import_jobs');
select app.protect_workspace('public.heraldo_import_jobs');
revoke insert, update on public.heraldo_import_jobs from authenticated;

create table public.heraldo_hygiene_scans (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  status text not null default 'completed',
  total_scanned int not null,
  invalid_count int not null,
  risky_count int not null,
  inactive_count int not null,
  role_based_count int not null,
  duplicate_count int not null,
  results jsonb not null default '[]',
  completed_at timestamptz not null default now(),
  created_at timestamptz not null default now()
);
create index on public.heraldo_hygiene_scans (workspace_id);
select app.protect_workspace('public.heraldo_hygiene_scans');

create table public.heraldo_engagement_rules (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  description text,
  trigger_field text not null,
  operator text not null,
  threshold text not null default '',
  action_type text not null check (action_type in ('add_tag', 'remove_tag', 'set_stage')),
  action_value text not null check (trim(action_value) <> ''),
  cooldown_days int not null default 7 check (cooldown_days >= 0),
  is_active boolean not null default true,
  last_run_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.heraldo_engagement_rules (workspace_id);
select app.touches('public.heraldo_engagement_rules');
select app.protect_workspace('public.heraldo_engagement_rules');

-- When a rule last acted on a reader.
create table app.heraldo_rule_acts (
  rule_id uuid not null references public.heraldo_engagement_rules (id) on delete cascade,
  subscriber_id uuid not null references public.heraldo_subscribers (id) on delete cascade,
  acted_at timestamptz not null default now(),
  primary key (rule_id, subscriber_id)
);
create index on app.heraldo_rule_acts (subscriber_id);

-- ---------------------------------------------------------------- campaigns

create table public.heraldo_templates (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  category text not null default 'custom',
  subject text,
  content jsonb not null default '{"blocks": []}',
  is_system boolean not null default false,
  is_favorite boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, workspace_id)
);
create index on public.heraldo_templates (workspace_id);
select app.touches('public.heraldo_templates');
select app.protect_workspace('public.heraldo_templates');

create table public.heraldo_campaigns (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  subject text,
  preheader text,
  status text not null default 'draft',
  type text not null default 'regular',
  channel text not null default 'email',
  -- To an audience or to a segment; to everyone without either.
  audience_id uuid,
  segment_id uuid,
  template_id uuid,
  content jsonb not null default '{"blocks": []}' check (jsonb_typeof(content) = 'object'),
  ab_config jsonb,
  schedule jsonb,
  tags text[] not null default '{}',
  sent_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  check (audience_id is null or segment_id is null),
  unique (id, workspace_id),
  foreign key (audience_id, workspace_id) references public.heraldo_audiences (id, workspace_id),
  foreign key (segment_id, workspace_id) references public.heraldo_segments (id, workspace_id),
  foreign key (template_id, workspace_id) references public.heraldo_templates (id, workspace_id) on delete set null (template_id)
);
create index on public.heraldo_campaigns (workspace_id, created_at desc);
create index on public.heraldo_campaigns (audience_id);
create index on public.heraldo_campaigns (segment_id);
select app.touches('public.heraldo_campaigns');
select app.protect_workspace('public.heraldo_campaigns');

create table public.heraldo_settings (
  workspace_id uuid primary key references public.workspaces (id) on delete cascade,
  sender_name text not null default '',
  sender_email text not null default '',
  reply_to text not null default '',
  company_name text not null default '',
  company_address text not null default '',
  -- The sections of the page on which readers choose what they hear.
  preference_sections jsonb,
  updated_at timestamptz not null default now()
);
select app.touches('public.heraldo_settings');
select app.protect_workspace('public.heraldo_settings');

create table public.heraldo_campaign_events (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  campaign_id uuid not null references public.heraldo_campaigns (id) on delete cascade,
  event_type text not null,
  title text not null,
  description text,
  metadata jsonb not null default '{}',
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.heraldo_campaign_events (campaign_id);
select app.protect_workspace('public.heraldo_campaign_events');
revoke insert, update, delete on public.heraldo_campaign_events from authenticated;

create table public.heraldo_send_jobs (
  -- Also the id of the mailing that carries its letters.
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  campaign_id uuid not null references public.heraldo_campaigns (id) on delete cascade,
  status text not null default 'queued'
    check (status in ('queued', 'preparing', 'sending', 'completed', 'failed', 'cancelled', 'paused')),
  send_mode text not null default 'now',
  scheduled_at timestamptz,
  total_recipients int not null default 0,
  processed int not null default 0,
  sent int not null default 0,
  failed int not null default 0,
  bounced int not null default 0,
  error_message text,
  -- The last reader who was looked at; they are taken in the order of their ids.
  last_subscriber uuid not null default '00000000-0000-0000-0000-000000000000',
  started_at timestamptz,
  completed_at timestamptz,
  paused_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create unique index one_active_job on public.heraldo_send_jobs (campaign_id)
  where status in ('queued', 'preparing', 'sending', 'paused');
create index on public.heraldo_send_jobs (workspace_id, created_at desc);
select app.touches('public.heraldo_send_jobs');
select app.protect_workspace('public.heraldo_send_jobs');
revoke insert, update, delete on public.heraldo_send_jobs from authenticated;

create table public.heraldo_sends (
  -- Also the id of its letter.
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  campaign_id uuid not null references public.heraldo_campaigns (id) on delete cascade,
  -- Stays when the reader is deleted, so that nobody gets a campaign twice by coming back.
  subscriber_id uuid references public.heraldo_subscribers (id) on delete set null,
  email text not null,
  status text not null default 'waiting',
  sent_at timestamptz,
  delivered_at timestamptz,
  opened_at timestamptz,
  clicked_at timestamptz,
  bounced_at timestamptz,
  bounce_type text,
  unsubscribed_at timestamptz,
  complained_at timestamptz,
  error_message text
);
create unique index once_each on public.heraldo_sends (campaign_id, lower(email));
create index on public.heraldo_sends (subscriber_id, sent_at);
create index on public.heraldo_sends (workspace_id, sent_at);
select app.protect_workspace('public.heraldo_sends');

create table public.heraldo_open_events (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  campaign_id uuid not null references public.heraldo_campaigns (id) on delete cascade,
  subscriber_id uuid references public.heraldo_subscribers (id) on delete set null,
  opened_at timestamptz not null default now(),
  device text,
  browser text,
  country text
);
create index on public.heraldo_open_events (campaign_id);
create index on public.heraldo_open_events (subscriber_id);
create index on public.heraldo_open_events (workspace_id);
select app.protect_workspace('public.heraldo_open_events');

create table public.heraldo_link_clicks (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  campaign_id uuid not null references public.heraldo_campaigns (id) on delete cascade,
  subscriber_id uuid references public.heraldo_subscribers (id) on delete set null,
  url text not null,
  clicked_at timestamptz not null default now(),
  device text,
  browser text,
  country text
);
create index on public.heraldo_link_clicks (campaign_id);
create index on public.heraldo_link_clicks (subscriber_id);
create index on public.heraldo_link_clicks (workspace_id);
select app.protect_workspace('public.heraldo_link_clicks');

create table public.heraldo_activity_feed (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  event_type text not null,
  campaign_name text not null default '',
  subscriber_email text not null default '',
  detail text not null default '',
  created_at timestamptz not null default now()
);
create index on public.heraldo_activity_feed (workspace_id, created_at desc);
create index on public.heraldo_activity_feed (workspace_id, subscriber_email, created_at desc);
select app.protect_workspace('public.heraldo_activity_feed');

create table public.heraldo_subscriber_daily_stats (
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  date date not null,
  total_subscribers int not null,
  new_subscribers int not null,
  unsubscribes int not null,
  primary key (workspace_id, date)
);
select app.protect_workspace('public.heraldo_subscriber_daily_stats');

-- Counted once and read by all: what became of the mails sent in a half hour, and what was opened and clicked in it.
create table public.heraldo_counts (
  campaign_id uuid not null references public.heraldo_campaigns (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  at timestamptz not null,
  sent int not null default 0,
  delivered int not null default 0,
  opened int not null default 0,
  clicked int not null default 0,
  bounced int not null default 0,
  hard_bounced int not null default 0,
  unsubscribed int not null default 0,
  complained int not null default 0,
  opens int not null default 0,
  clicks int not null default 0,
  primary key (campaign_id, at)
);
create index on public.heraldo_counts (workspace_id, at);
select app.protect_workspace('public.heraldo_counts');

-- Opens and clicks of a day by what they were read with.
create table public.heraldo_device_counts (
  campaign_id uuid not null references public.heraldo_campaigns (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  day date not null,
  device text not null,
  browser text not null,
  country text not null,
  opens int not null default 0,
  clicks int not null default 0,
  primary key (campaign_id, day, device, browser, country)
);
create index on public.heraldo_device_counts (workspace_id, day);
select app.protect_workspace('public.heraldo_device_counts');

do $$
declare v_table text;
begin
  foreach v_table in array '{sends,open_events,link_clicks,activity_feed,subscriber_daily_stats,counts,device_counts}'::text[] loop
    execute format('revoke insert, update, delete on public.heraldo_%s from authenticated', v_table);
  end loop;
end $$;

create table public.heraldo_send_errors (
  -- The letter's id, too.
  id uuid primary key references public.heraldo_sends (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  subscriber_email text not null,
  campaign_name text,
  error_type text not null default 'unknown',
  error_message text not null default '',
  severity text not null default 'medium',
  status text not null default 'pending',
  retry_count int not null default 0,
  max_retries int not null default 3,
  last_retry_at timestamptz,
  resolved_at timestamptz,
  resolution text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.heraldo_send_errors (workspace_id, created_at desc);
select app.touches('public.heraldo_send_errors');
select app.protect_workspace('public.heraldo_send_errors');
revoke insert, update on public.heraldo_send_errors from authenticated;
grant update (status, resolution, resolved_at) on public.heraldo_send_errors to authenticated;

create table public.heraldo_notifications (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  kind text not null,
  title text not null,
  detail text,
  campaign_id uuid references public.heraldo_campaigns (id) on delete cascade,
  is_read boolean not null default false,
  read_at timestamptz,
  created_at timestamptz not null default now()
);
create index on public.heraldo_notifications (user_id, created_at desc);
select app.protect_personal('public.heraldo_notifications');
revoke insert, update, delete on public.heraldo_notifications from authenticated;
grant update (is_read, read_at) on public.heraldo_notifications to authenticated;

-- ---------------------------------------------------------------- around a campaign

create table public.heraldo_approvals (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  campaign_id uuid not null references public.heraldo_campaigns (id) on delete cascade,
  campaign_name text not null default '',
  requested_by text not null default '',
  requester_id uuid references auth.users (id) on delete set null,
  requested_at timestamptz not null default now(),
  reviewer_id uuid references auth.users (id) on delete set null,
  reviewer_email text,
  priority text not null default 'normal',
  submission_notes text,
  checklist jsonb not null default '[]',
  status text not null default 'pending' check (status in ('pending', 'in_review', 'approved', 'changes_requested')),
  reviewed_at timestamptz,
  reviewer_comment text,
  -- What exactly was approved.
  approved_digest text,
  updated_at timestamptz not null default now()
);
create index on public.heraldo_approvals (workspace_id, requested_at desc);
create index on public.heraldo_approvals (campaign_id);
select app.touches('public.heraldo_approvals');
select app.protect_workspace('public.heraldo_approvals');
revoke insert, update, delete on public.heraldo_approvals from authenticated;

create table public.heraldo_comments (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  campaign_id uuid not null,
  parent_id uuid references public.heraldo_comments (id) on delete cascade,
  author_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  body text not null check (trim(body) <> ''),
  mentions uuid[] not null default '{}',
  is_resolved boolean not null default false,
  resolved_by uuid references auth.users (id) on delete set null,
  resolved_at timestamptz,
  created_at timestamptz not null default now(),
  foreign key (campaign_id, workspace_id) references public.heraldo_campaigns (id, workspace_id) on delete cascade
);
create index on public.heraldo_comments (campaign_id);
select app.protect_workspace('public.heraldo_comments');

create table public.heraldo_campaign_versions (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  campaign_id uuid not null references public.heraldo_campaigns (id) on delete cascade,
  version_number int not null,
  change_summary text,
  name text,
  subject text,
  preheader text,
  content jsonb not null default '{}',
  changed_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (campaign_id, version_number)
);
select app.protect_workspace('public.heraldo_campaign_versions');
revoke insert, update, delete on public.heraldo_campaign_versions from authenticated;

create table public.heraldo_previews (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  campaign_id uuid not null,
  device text not null,
  client text not null,
  dark_mode boolean not null default false,
  html_snapshot text not null,
  accessibility_score int not null,
  accessibility_issues jsonb not null default '[]',
  notes text,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  foreign key (campaign_id, workspace_id) references public.heraldo_campaigns (id, workspace_id) on delete cascade
);
create index on public.heraldo_previews (campaign_id);
select app.protect_workspace('public.heraldo_previews');

create table public.heraldo_campaign_goals (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  campaign_name text not null check (trim(campaign_name) <> ''),
  campaign_id uuid,
  metric text not null,
  target_value numeric not null,
  current_value numeric not null default 0,
  unit text not null default 'percent',
  deadline date,
  notes text,
  status text not null default 'in_progress' check (status in ('in_progress', 'achieved', 'missed')),
  achieved_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  foreign key (campaign_id, workspace_id) references public.heraldo_campaigns (id, workspace_id) on delete set null (campaign_id)
);
create index on public.heraldo_campaign_goals (workspace_id);
select app.touches('public.heraldo_campaign_goals');
select app.protect_workspace('public.heraldo_campaign_goals');

create table public.heraldo_scheduled_sends (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  campaign_id uuid,
  campaign_name text not null check (trim(campaign_name) <> ''),
  scheduled_at timestamptz not null,
  timezone text not null default 'UTC',
  channel text not null default 'email',
  audience_size int not null default 0,
  priority text not null default 'normal',
  notes text,
  status text not null default 'scheduled' check (status in ('scheduled', 'cancelled')),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  foreign key (campaign_id, workspace_id) references public.heraldo_campaigns (id, workspace_id) on delete cascade
);
create index on public.heraldo_scheduled_sends (workspace_id, scheduled_at);
create unique index one_plan on public.heraldo_scheduled_sends (campaign_id) where status = 'scheduled';
select app.touches('public.heraldo_scheduled_sends');
select app.protect_workspace('public.heraldo_scheduled_sends');

-- ---------------------------------------------------------------- content

create table public.heraldo_content_snippets (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  description text,
  category text not null default 'general',
  block_type text not null default 'text',
  content jsonb not null default '{}',
  tags text[] not null default '{}',
  is_favorite boolean not null default false,
  usage_count int not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.heraldo_content_snippets (workspace_id);
select app.touches('public.heraldo_content_snippets');
select app.protect_workspace('public.heraldo_content_snippets');

create table public.heraldo_dynamic_content_rules (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  description text,
  condition_field text not null,
  condition_operator text not null,
  condition_value text not null,
  default_content jsonb not null default '{"text": "Default content"}',
  match_content jsonb not null default '{"text": "Matched content"}',
  content_type text not null default 'text',
  priority int not null default 0,
  is_active boolean not null default true,
  usage_count int not null default 0,
  tags text[] not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.heraldo_dynamic_content_rules (workspace_id);
select app.touches('public.heraldo_dynamic_content_rules');
select app.protect_workspace('public.heraldo_dynamic_content_rules');

create table public.heraldo_assets (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  uploaded_by uuid default auth.uid() references auth.users (id) on delete set null,
  file_name text not null,
  storage_path text not null,
  mime_type text not null default '',
  file_size bigint not null default 0,
  width int,
  height int,
  folder text not null default 'general',
  alt_text text,
  tags text[],
  created_at timestamptz not null default now()
);
create index on public.heraldo_assets (workspace_id);
select app.protect_workspace('public.heraldo_assets');
-- Pictures in newsletters are loaded by people without an account, each by an address that nobody can guess.
select app.offer_bucket('heraldo-assets', 'workspace', true);
update storage.buckets set file_size_limit = 26214400 where id = 'heraldo-assets';

create table public.heraldo_brand_kit (
  workspace_id uuid primary key references public.workspaces (id) on delete cascade,
  primary_color text not null default '#e11d48',
  secondary_color text not null default '#1a1a2e',
  accent_color text not null default '#f59e0b',
  background_color text not null default '#ffffff',
  text_color text not null default '#333333',
  heading_font text not null default 'Inter',
  body_font text not null default 'Inter',
  social_links jsonb not null default '{}',
  updated_at timestamptz not null default now()
);
select app.touches('public.heraldo_brand_kit');
select app.protect_workspace('public.heraldo_brand_kit');

select app.announce('public.heraldo_campaigns', 'public.heraldo_send_jobs', 'public.heraldo_activity_feed',
  'public.heraldo_notifications', 'public.heraldo_approvals', 'public.heraldo_comments');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.claim_letters(p_most int, p_per_hour int default null, p_known uuid[] default '{}') returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_hour constant timestamptz := date_trunc('hour', now());
  v_room int := 1000000;
  v_room_for_many int := 1000000;
  v_waiting int;
  v_mailing public.mailings;
  v_letters jsonb;
begin
  -- Runners take turns here, or they would count the same room twice.
  perform pg_advisory_xact_lock(hashtext('claim_letters'));

  -- Whoever sent these disappeared. The server may have them, so nobody sends them again unasked.
  perform public.note_letters(lost) from (
    select jsonb_agg(jsonb_build_object('id', id, 'event', 'uncertain',
      'error', 'The connection to the mail server broke off. It may have sent this or not.')) as lost
    from public.mail_letters where status = 'sending' and due_at <= now()
  ) l where lost is not null;

  if p_per_hour is not null then
    select p_per_hour - coalesce(sum(count), 0) into v_room from app.mail_counts where key = 'server' and since = v_hour;
    v_room_for_many := v_room - ceil(p_per_hour / 10.0);
  end if;

  select count(*) into v_waiting from public.mail_letters l join public.mailings m on m.id = l.mailing_id
  where l.status = 'waiting' and l.due_at <= now() and m.status = 'active';
  if v_waiting < p_most and v_room_for_many > 0 then
    select * into v_mailing from public.mailings m
    where m.has_more and m.status = 'active' and app.room_today(m) > 0 order by m.served_at limit 1;
    if found then
      execute format('select %s($1, $2)', (select more from app.mail_apps where app = v_mailing.app))
        into v_mailing.has_more using v_mailing.id, least(p_most - v_waiting, v_room_for_many, app.room_today(v_mailing));
      update public.mailings set has_more = v_mailing.has_more, served_at = clock_timestamp() where id = v_mailing.id;
    end if;
  end if;

  -- Someone may have left since this was written.
  perform public.note_letters(gone) from (
    select jsonb_agg(jsonb_build_object('id', l.id, 'event', 'dropped', 'error', 'This address is on the suppression list.')) as gone
    from public.mail_letters l join public.mailings m on m.id = l.mailing_id
    where l.status = 'waiting' and l.due_at <= now() and m.can_leave and app.is_suppressed(m.workspace_id, l.email)
  ) l where gone is not null;

  with next as (
    select l.id, m.can_leave, row_number() over (partition by m.can_leave order by l.due_at) as place,
      row_number() over (partition by m.workspace_id, m.from_email order by l.due_at) as place_today, app.room_today(m) as room_today
    from public.mail_letters l join public.mailings m on m.id = l.mailing_id
    where l.status = 'waiting' and l.due_at <= now() and m.status = 'active'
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

create or replace function app.heraldo_digest(p_campaign public.heraldo_campaigns) returns text
language sql immutable set search_path = '' as $$
  select md5(jsonb_build_array(p_campaign.subject, p_campaign.preheader, p_campaign.content, p_campaign.audience_id, p_campaign.segment_id, p_campaign.tags)::text)
$$;

create or replace function app.heraldo_guard_campaign() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    if old.status not in ('draft', 'archived') or old.sent_at is not null then
      raise exception 'A campaign that went out stays, with what it brought. Archive it instead.' using errcode = 'PT409';
    end if;
    return old;
  end if;
  if tg_op = 'INSERT' then
    new.status := 'draft';
    new.sent_at := null;
    return new;
  end if;
  if (new.status, new.sent_at) is distinct from (old.status, old.sent_at) then
    raise exception 'Start, pause or archive a campaign to change where it stands.' using errcode = '42501';
  end if;
  if old.status in ('sending', 'paused', 'sent', 'cancelled') and app.heraldo_digest(new) <> app.heraldo_digest(old) then
    raise exception 'This campaign is on its way already. Duplicate it to write another.' using errcode = 'PT409';
  end if;
  return new;
end $$;

create or replace function app.heraldo_gap(p_campaign public.heraldo_campaigns) returns text
language plpgsql stable security definer set search_path = '' as $$
declare v_review public.heraldo_approvals;
begin
  select * into v_review from public.heraldo_approvals where campaign_id = p_campaign.id order by requested_at desc limit 1;
  return case
    when p_campaign.channel <> 'email' then 'Only email campaigns can be sent.'
    when p_campaign.status not in ('draft', 'scheduled', 'sending', 'cancelled') then 'This campaign went out already.'
    when trim(coalesce(p_campaign.subject, '')) = '' then 'Write a subject line first.'
    when jsonb_array_length(app.list(p_campaign.content -> 'blocks')) = 0 then 'Write something first: the email is empty.'
    when not exists (select from public.heraldo_settings where workspace_id = p_campaign.workspace_id
      and trim(company_name) <> '' and trim(company_address) <> '')
      then 'Every newsletter must say who writes, and from where. Add your company and its postal address in the settings.'
    when v_review.status <> 'approved' then 'A review was asked for, and nobody has approved it yet.'
    when v_review.approved_digest <> app.heraldo_digest(p_campaign) then 'This changed after it was approved. Ask for another review.'
    else (select app.filter_gap('public.heraldo_subscribers', conditions) from public.heraldo_segments where id = p_campaign.segment_id)
  end;
end $$;

create or replace function app.heraldo_count_readers(p_campaign public.heraldo_campaigns) returns int
language plpgsql stable security definer set search_path = '' as $$
declare v_count int;
begin
  execute format('select count(*) from (%s) r where %s', app.heraldo_source(p_campaign), app.heraldo_reached_sql(p_campaign))
    into v_count using p_campaign.workspace_id;
  return v_count;
end $$;

create or replace function public.heraldo_check_campaign(p_campaign_id uuid) returns table (recipients int, gap text)
language sql stable security definer set search_path = '' as $$
  select app.heraldo_count_readers(c), app.heraldo_gap(c)
  from public.heraldo_campaigns c where id = p_campaign_id and workspace_id = any (app.my_workspaces())
$$;

select app.offer('public.heraldo_check_campaign(uuid)', 'authenticated');

create or replace function public.heraldo_start_campaign(p_campaign_id uuid, p_at timestamptz default null) returns public.heraldo_send_jobs
language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_job public.heraldo_send_jobs;
  v_gap text;
begin
  select * into v_campaign from public.heraldo_campaigns
  where id = p_campaign_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace can send its campaigns.' using errcode = '42501'; end if;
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
  end if;
  perform public.schedule_work('heraldo-send', jsonb_build_object('job_id', v_job.id), coalesce(p_at, now()), v_job.id::text);
  return v_job;
end $$;

select app.offer('public.heraldo_start_campaign(uuid,timestamp with time zone)', 'authenticated');

create or replace function app.heraldo_end_plan(p_campaign_id uuid, p_is_sent boolean) returns void language sql set search_path = '' as $$
  delete from public.heraldo_scheduled_sends where campaign_id = p_campaign_id and status = 'scheduled' and p_is_sent;
  update public.heraldo_scheduled_sends set status = 'cancelled' where campaign_id = p_campaign_id and status = 'scheduled';
$$;

create or replace function public.heraldo_begin_job(p_job_id uuid, p_mailing jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
  v_gap text;
begin
  select * into v_job from public.heraldo_send_jobs where id = p_job_id and status = 'queued' for update;
  if not found then return; end if;
  select * into v_campaign from public.heraldo_campaigns where id = v_job.campaign_id for update;
  -- Planned days ago: it may have changed since.
  v_gap := app.heraldo_gap(v_campaign);
  if v_gap is not null then
    perform public.heraldo_fail_job(p_job_id, v_gap);
    return;
  end if;

  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, has_more, from_name, from_email, reply_to, subject, html, footer)
  select p_job_id, v_job.workspace_id, 'heraldo', true, true, true, true, from_name, from_email, reply_to, v_campaign.subject, html, footer
  from jsonb_populate_record(null::public.mailings, p_mailing);
  update public.heraldo_send_jobs set status = 'sending', started_at = now(), total_recipients = app.heraldo_count_readers(v_campaign) where id = p_job_id;
  update public.heraldo_campaigns set status = 'sending' where id = v_job.campaign_id;
  perform app.heraldo_end_plan(v_job.campaign_id, true);
  perform public.wake_mail();
end $$;

select app.offer('public.heraldo_begin_job(uuid,jsonb)', 'service_role');

create or replace function public.heraldo_fail_job(p_job_id uuid, p_reason text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_job public.heraldo_send_jobs;
begin
  update public.heraldo_send_jobs set status = 'failed', error_message = p_reason, completed_at = now()
  where id = p_job_id and status = 'queued' returning * into v_job;
  if not found then return; end if;
  update public.heraldo_campaigns set status = 'draft', schedule = null where id = v_job.campaign_id;
  perform app.heraldo_end_plan(v_job.campaign_id, false);
  perform app.heraldo_tell(v_job.campaign_id, v_job.created_by, 'failed', 'Campaign not sent', p_reason);
end $$;

select app.offer('public.heraldo_fail_job(uuid,text)', 'service_role');

create or replace function public.heraldo_change_campaign(p_campaign_id uuid, p_action text) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_job public.heraldo_send_jobs;
  v_to text;
  v_label text;
begin
  select * into v_campaign from public.heraldo_campaigns
  where id = p_campaign_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  select * into v_job from public.heraldo_send_jobs
  where campaign_id = p_campaign_id and status in ('queued', 'preparing', 'sending', 'paused') for update;

  case p_action
    when 'pause' then v_to := 'paused'; v_label := 'Campaign paused';
    when 'resume' then v_to := 'sending'; v_label := 'Campaign resumed';
    when 'cancel' then v_to := case when v_job.started_at is null then 'draft' else 'cancelled' end; v_label := 'Sending cancelled';
    when 'archive' then v_to := 'archived'; v_label := 'Campaign archived';
    when 'restore' then v_to := case when v_campaign.sent_at is null then 'draft' else 'sent' end; v_label := 'Campaign restored';
    else raise exception 'Invalid action' using errcode = '22023';
  end case;
  if p_action = 'pause' and v_job.status is distinct from 'sending' or p_action = 'resume' and v_job.status is distinct from 'paused'
    or p_action = 'cancel' and v_job.id is null or p_action = 'restore' and v_campaign.status <> 'archived' then
    raise exception 'This campaign has moved on meanwhile.' using errcode = 'PT409';
  end if;

  if p_action in ('pause', 'resume') then
    update public.heraldo_send_jobs set status = v_to, paused_at = case p_action when 'pause' then now() end where id = v_job.id;
    update public.mailings set status = case p_action when 'pause' then 'paused' else 'active' end where id = v_job.id;
    if p_action = 'resume' then perform public.wake_mail(); end if;
  elsif v_job.id is not null then
    update public.heraldo_send_jobs set status = 'cancelled', completed_at = now() where id = v_job.id;
    update public.mailings set status = 'ended', has_more = false where id = v_job.id;
    delete from public.heraldo_sends s using public.mail_letters l where l.mailing_id = v_job.id and l.status = 'waiting' and s.id = l.id;
    delete from public.mail_letters where mailing_id = v_job.id and status = 'waiting';
    perform app.heraldo_end_plan(p_campaign_id, false);
  end if;
  update public.heraldo_campaigns set status = v_to, sent_at = case when v_to = 'cancelled' then now() else sent_at end,
    schedule = case when v_to = 'draft' then null else schedule end where id = p_campaign_id;
  insert into public.heraldo_campaign_events (workspace_id, campaign_id, event_type, title, description, metadata)
  values (v_campaign.workspace_id, p_campaign_id, 'status_change', v_label, 'Status changed to ' || v_to,
    jsonb_build_object('action', p_action, 'new_status', v_to));
  return v_label;
end $$;

select app.offer('public.heraldo_change_campaign(uuid,text)', 'authenticated');

create or replace function public.heraldo_ask_for_review(
  p_campaign_id uuid, p_reviewer_email text default null, p_priority text default 'normal', p_notes text default null, p_checklist jsonb default '[]'
) returns public.heraldo_approvals language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_review public.heraldo_approvals;
  v_reviewer uuid;
begin
  select * into v_campaign from public.heraldo_campaigns
  where id = p_campaign_id and workspace_id = any (app.my_workspaces('editor')) and status = 'draft';
  if not found then raise exception 'Only a draft can be reviewed, and an editor asks for it.' using errcode = '42501'; end if;
  if p_reviewer_email is not null then
    select m.user_id into v_reviewer from public.workspace_members m join public.profiles p on p.user_id = m.user_id
    where m.workspace_id = v_campaign.workspace_id and lower(p.email) = lower(trim(p_reviewer_email))
      and app.role_rank(m.role) >= app.role_rank('editor') and m.user_id <> auth.uid();
    if not found then raise exception 'The reviewer must be another editor of this workspace.' using errcode = 'PT409'; end if;
  end if;
  insert into public.heraldo_approvals (workspace_id, campaign_id, campaign_name, requested_by, requester_id, reviewer_id, reviewer_email, priority, submission_notes, checklist)
  values (v_campaign.workspace_id, p_campaign_id, v_campaign.name,
    coalesce((select display_name from public.profiles where user_id = auth.uid()), ''), auth.uid(), v_reviewer, lower(trim(p_reviewer_email)),
    p_priority, nullif(trim(p_notes), ''), app.list(p_checklist))
  returning * into v_review;
  perform app.heraldo_tell(p_campaign_id, v_reviewer, 'review', 'Please review', v_review.submission_notes);
  return v_review;
end $$;

select app.offer('public.heraldo_ask_for_review(uuid,text,text,text,jsonb)', 'authenticated');

create or replace function public.heraldo_review(p_id uuid, p_status text, p_comment text default null, p_checklist jsonb default null)
returns void language plpgsql security definer set search_path = '' as $$
declare v_review public.heraldo_approvals;
begin
  select * into v_review from public.heraldo_approvals where id = p_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace review its campaigns.' using errcode = '42501'; end if;
  if p_status not in ('approved', 'changes_requested', 'in_review') then raise exception 'Invalid decision' using errcode = '22023'; end if;
  if v_review.requester_id = auth.uid() then
    raise exception 'Somebody else has to review what you asked for.' using errcode = '42501';
  end if;
  update public.heraldo_approvals a set status = p_status, reviewed_at = now(), reviewer_comment = nullif(trim(p_comment), ''),
    reviewer_id = auth.uid(), reviewer_email = (select email from public.profiles where user_id = auth.uid()),
    checklist = coalesce(app.list(p_checklist), checklist),
    approved_digest = case p_status when 'approved' then (select app.heraldo_digest(c) from public.heraldo_campaigns c where c.id = a.campaign_id) end
  where id = p_id;
  perform app.heraldo_tell(v_review.campaign_id, v_review.requester_id, 'review',
    case p_status when 'approved' then 'Approved' when 'changes_requested' then 'Changes requested' else 'In review' end, nullif(trim(p_comment), ''));
end $$;

select app.offer('public.heraldo_review(uuid,text,text,jsonb)', 'authenticated');

create or replace function public.heraldo_withdraw_review(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.heraldo_approvals where id = p_id and status in ('pending', 'in_review')
    and (requester_id = auth.uid() and workspace_id = any (app.my_workspaces('editor')) or workspace_id = any (app.my_workspaces('admin')));
  if not found then raise exception 'Only an open request can be taken back, by whoever asked or an admin.' using errcode = '42501'; end if;
end $$;

select app.offer('public.heraldo_withdraw_review(uuid)', 'authenticated');

create or replace function public.heraldo_save_version(p_campaign_id uuid, p_summary text default null) returns int
language plpgsql security definer set search_path = '' as $$
declare v_number int;
begin
  -- Two who save at once get one number each.
  perform from public.heraldo_campaigns where id = p_campaign_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  insert into public.heraldo_campaign_versions (workspace_id, campaign_id, version_number, change_summary, name, subject, preheader, content)
  select workspace_id, id, (select coalesce(max(version_number), 0) + 1 from public.heraldo_campaign_versions where campaign_id = p_campaign_id),
    nullif(trim(p_summary), ''), name, subject, preheader, content
  from public.heraldo_campaigns where id = p_campaign_id returning version_number into v_number;
  return v_number;
end $$;

select app.offer('public.heraldo_save_version(uuid,text)', 'authenticated');

create or replace function public.heraldo_restore_version(p_version_id uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare v public.heraldo_campaign_versions;
begin
  select * into v from public.heraldo_campaign_versions where id = p_version_id and workspace_id = any (app.my_workspaces('editor'));
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  if not exists (select from public.heraldo_campaigns where id = v.campaign_id and status in ('draft', 'scheduled')) then
    raise exception 'This campaign is on its way already. Duplicate it to write another.' using errcode = 'PT409';
  end if;
  perform public.heraldo_save_version(v.campaign_id, format('Before going back to v%s', v.version_number));
  update public.heraldo_campaigns set name = coalesce(v.name, name), subject = coalesce(v.subject, subject), preheader = coalesce(v.preheader, preheader),
    content = case when jsonb_typeof(v.content -> 'blocks') = 'array' then v.content else content end
  where id = v.campaign_id;
  return v.version_number;
end $$;

select app.offer('public.heraldo_restore_version(uuid)', 'authenticated');

create or replace function public.heraldo_figures(p_workspace_id uuid, p_campaign_ids uuid[] default null, p_from timestamptz default null)
returns table (campaign_id uuid, sent int, delivered int, opened int, clicked int, bounced int, hard_bounced int, unsubscribed int, complained int)
language sql stable set search_path = '' as $$
  select campaign_id, sum(sent)::int, sum(delivered)::int, sum(opened)::int, sum(clicked)::int, sum(bounced)::int, sum(hard_bounced)::int,
    sum(unsubscribed)::int, sum(complained)::int
  from public.heraldo_counts
  where workspace_id = p_workspace_id and (p_campaign_ids is null or campaign_id = any (p_campaign_ids)) and (p_from is null or at >= p_from)
  group by campaign_id
$$;

select app.offer('public.heraldo_figures(uuid,uuid[],timestamp with time zone)', 'authenticated');

create or replace function public.heraldo_links(p_campaign_id uuid)
returns table (url text, clicks int, devices jsonb, browsers jsonb) language sql stable set search_path = '' as $$
  with click as (
    select url, coalesce(nullif(device, ''), 'desktop') as device, coalesce(nullif(browser, ''), 'Other') as browser, count(*)::int as n
    from public.heraldo_link_clicks where campaign_id = p_campaign_id group by 1, 2, 3
  )
  select url, sum(n)::int,
    (select jsonb_object_agg(device, m) from (select device, sum(n) as m from click d where d.url = click.url group by 1) d),
    (select jsonb_object_agg(browser, m) from (select browser, sum(n) as m from click b where b.url = click.url group by 1) b)
  from click group by url order by 2 desc, url limit 200
$$;

select app.offer('public.heraldo_links(uuid)', 'authenticated');

create or replace function public.heraldo_reader_counts(p_workspace_id uuid) returns table (active int, invalid int, left_count int)
language sql stable set search_path = '' as $$
  select count(*) filter (where unsubscribed_at is null)::int, count(*) filter (where bounce_type is not null)::int,
    count(*) filter (where unsubscribed_at is not null)::int
  from public.heraldo_subscribers where workspace_id = p_workspace_id
$$;

select app.offer('public.heraldo_reader_counts(uuid)', 'authenticated');

create or replace function public.heraldo_use_snippet(p_id uuid) returns void language sql set search_path = '' as $$
  update public.heraldo_content_snippets set usage_count = usage_count + 1 where id = p_id
$$;

select app.offer('public.heraldo_use_snippet(uuid)', 'authenticated');

create or replace function app.heraldo_more(p_job_id uuid, p_most int) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
  v_topics text[];
  v_source text;
  v_found uuid[];
  v_last uuid;
  -- So many are looked at in one go, also when few of them are meant.
  v_part constant int := 1000;
begin
  select * into strict v_job from public.heraldo_send_jobs where id = p_job_id for update;
  select * into strict v_campaign from public.heraldo_campaigns where id = v_job.campaign_id;
  v_topics := app.heraldo_topics_of(v_campaign);
  v_source := app.heraldo_source(v_campaign);

  execute format($f$
    select array_agg(id order by id) from (
      select r.id from (%s and r.id > $2 and r.created_at <= $3 order by r.id limit %s) r
      where %s and app.heraldo_wants(r.id, $4) order by r.id limit $5
    ) found $f$, v_source, v_part, app.heraldo_reached_sql(v_campaign))
    into v_found using v_campaign.workspace_id, v_job.last_subscriber, v_job.started_at, v_topics, p_most;
  v_last := v_found[array_length(v_found, 1)];
  if coalesce(array_length(v_found, 1), 0) < p_most then
    -- These were all of this part; the last one may be far behind the last who was meant.
    execute format('select id from (%s and r.id > $2 and r.created_at <= $3 order by r.id limit %s) r order by id desc limit 1', v_source, v_part)
      into v_last using v_campaign.workspace_id, v_job.last_subscriber, v_job.started_at;
  end if;
  if v_last is not null then update public.heraldo_send_jobs set last_subscriber = v_last where id = p_job_id; end if;

  with send as (
    insert into public.heraldo_sends (workspace_id, campaign_id, subscriber_id, email)
    select workspace_id, v_campaign.id, id, email from public.heraldo_subscribers where id = any (v_found)
    on conflict do nothing returning id, subscriber_id
  )
  insert into public.mail_letters (id, mailing_id, email, fields)
  select send.id, p_job_id, reader.email, app.heraldo_fields(reader, v_campaign)
  from send join public.heraldo_subscribers reader on reader.id = send.subscriber_id;

  if v_last is null then perform app.heraldo_finish(p_job_id, false); end if;
  return v_last is not null;
end $$;

create or replace function app.heraldo_source(p_campaign public.heraldo_campaigns) returns text
language sql immutable set search_path = '' as $$
  select case when p_campaign.audience_id is null then 'select r.* from public.heraldo_subscribers r where r.workspace_id = $1'
    else format('select r.* from public.heraldo_audience_subscribers a join public.heraldo_subscribers r on r.id = a.subscriber_id
      where a.audience_id = %L and a.confirmed_at is not null and r.workspace_id = $1', p_campaign.audience_id) end
$$;

create or replace function app.heraldo_reached_sql(p_campaign public.heraldo_campaigns) returns text
language sql stable set search_path = '' as $$
  select 'r.unsubscribed_at is null and r.bounce_type is distinct from ''hard''
    and not exists (select from public.heraldo_suppressions s where s.workspace_id = r.workspace_id and s.entry_type = ''email''
      and s.value = lower(r.email) and coalesce(s.expires_at > now(), true))
    and not exists (select from public.heraldo_suppressions s where s.workspace_id = r.workspace_id and s.entry_type = ''domain''
      and s.value = split_part(lower(r.email), ''@'', 2) and coalesce(s.expires_at > now(), true)) and '
    || coalesce((select app.filter_sql('public.heraldo_subscribers', conditions) from public.heraldo_segments where id = p_campaign.segment_id), 'true')
$$;

create or replace function app.heraldo_topics_of(p_campaign public.heraldo_campaigns) returns text[]
language sql stable set search_path = '' as $$
  select coalesce(array_agg(topic), '{}')
  from public.heraldo_settings s, jsonb_array_elements(app.list(s.preference_sections)) section, jsonb_array_elements_text(app.list(section -> 'options')) topic
  where s.workspace_id = p_campaign.workspace_id and section ->> 'type' = 'topics' and topic = any (p_campaign.tags)
$$;

create or replace function app.heraldo_wants(p_reader_id uuid, p_topics text[]) returns boolean
language sql stable set search_path = '' as $$
  select coalesce((
    select p.email_enabled and (p.categories is null or p_topics = '{}' or p.categories && p_topics) and not exists (
      select from public.heraldo_sends where subscriber_id = p_reader_id
        and sent_at > now() - case
          when p.frequency ~* 'dai' then interval '20 hours' when p.frequency ~* 'week' then interval '6 days'
          when p.frequency ~* 'month' then interval '27 days' when p.frequency ~* 'important' then interval '60 days' else interval '0' end
    )
    from public.heraldo_subscriber_preferences p where p.subscriber_id = p_reader_id
  ), true)
$$;

create or replace function app.heraldo_fields(p_reader public.heraldo_subscribers, p_campaign public.heraldo_campaigns) returns jsonb
language plpgsql stable set search_path = '' as $$
declare
  v_fields jsonb := p_reader.custom_fields || jsonb_strip_nulls(jsonb_build_object('email', p_reader.email,
    'first_name', p_reader.first_name, 'last_name', p_reader.last_name, 'phone', p_reader.phone));
  v_rule public.heraldo_dynamic_content_rules;
  v_holds boolean;
begin
  if not p_campaign.content @? '$.blocks[*] ? (@.type == "dynamic")' then return v_fields; end if;
  for v_rule in
    select * from public.heraldo_dynamic_content_rules r
    where r.workspace_id = p_campaign.workspace_id
      and r.id::text in (select jsonb_path_query(p_campaign.content, '$.blocks[*] ? (@.type == "dynamic").content.rule_id') #>> '{}')
  loop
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
end $$;

create or replace function app.heraldo_tell(p_campaign_id uuid, p_user_id uuid, p_kind text, p_title text, p_detail text) returns void
language sql security definer set search_path = '' as $$
  insert into public.heraldo_notifications (user_id, workspace_id, kind, title, detail, campaign_id)
  select p_user_id, workspace_id, p_kind, format('%s: %s', p_title, name), p_detail, id
  from public.heraldo_campaigns where id = p_campaign_id and p_user_id is not null;
  insert into public.heraldo_activity_feed (workspace_id, event_type, campaign_name, detail)
  select workspace_id, p_kind, name, coalesce(p_detail, p_title) from public.heraldo_campaigns where id = p_campaign_id;
$$;

create or replace function app.half_hour(p_at timestamptz) returns timestamptz language sql immutable set search_path = '' as $$
  select date_bin('30 minutes', p_at, '2000-01-01 00:00Z')
$$;

create or replace function app.heraldo_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    with event as (
      select (e ->> 'id')::uuid as id, e ->> 'event' as event, least(coalesce((e ->> 'at')::timestamptz, now()), now()) as at, e
      from jsonb_array_elements(p_events) e
    ), known as (
      select event.*, s.sent_at as before_sent, s.delivered_at as before_delivered, s.opened_at as before_opened,
        s.clicked_at as before_clicked, s.bounced_at as before_bounced, s.unsubscribed_at as before_left, s.complained_at as before_complained,
        s.status as before_status
      from event join public.heraldo_sends s on s.id = event.id
    ), stamped as (
      update public.heraldo_sends s set
        status = case when event in ('sent', 'failed', 'uncertain', 'dropped', 'bounced') then event else status end,
        sent_at = coalesce(s.sent_at, case when event = 'sent' or event = 'failed' and e ? 'bounce' then at end),
        delivered_at = case when event = 'sent' then at when event <> 'bounced' then s.delivered_at end,
        opened_at = coalesce(s.opened_at, case when event = 'opened' then at end),
        clicked_at = coalesce(s.clicked_at, case when event = 'clicked' then at end),
        bounced_at = coalesce(s.bounced_at, case when event in ('bounced', 'failed') and e ? 'bounce' then at end),
        bounce_type = coalesce(s.bounce_type, case when event in ('bounced', 'failed') then e ->> 'bounce' end),
        unsubscribed_at = coalesce(s.unsubscribed_at, case when event = 'left' then at end),
        complained_at = coalesce(s.complained_at, case when event = 'complained' then at end),
        error_message = coalesce(e ->> 'error', s.error_message)
      from known where s.id = known.id
      returning s.*, known.event, known.at, known.e, before_sent, before_delivered, before_opened, before_clicked, before_bounced, before_left, before_complained, before_status
    ), counted as (
      insert into public.heraldo_counts as c
        (campaign_id, workspace_id, at, sent, delivered, opened, clicked, bounced, hard_bounced, unsubscribed, complained, opens, clicks)
      select campaign_id, workspace_id, at, sum(sent), sum(delivered), sum(opened), sum(clicked), sum(bounced), sum(hard), sum(gone), sum(complained), sum(opens), sum(clicks)
      from (
        select campaign_id, workspace_id, app.half_hour(sent_at) as at,
          (before_sent is null)::int as sent, (delivered_at is not null)::int - (before_delivered is not null)::int as delivered,
          (opened_at is not null and before_opened is null)::int as opened, (clicked_at is not null and before_clicked is null)::int as clicked,
          (bounced_at is not null and before_bounced is null)::int as bounced,
          (bounced_at is not null and before_bounced is null and bounce_type = 'hard')::int as hard,
          (unsubscribed_at is not null and before_left is null)::int as gone, (complained_at is not null and before_complained is null)::int as complained,
          0 as opens, 0 as clicks
        from stamped where sent_at is not null
        union all
        select campaign_id, workspace_id, app.half_hour(at), 0, 0, 0, 0, 0, 0, 0, 0,
          (event = 'opened' and before_opened is null)::int, (event = 'clicked' and before_clicked is null)::int
        from stamped where event in ('opened', 'clicked')
      ) change group by 1, 2, 3
      on conflict (campaign_id, at) do update set sent = c.sent + excluded.sent, delivered = c.delivered + excluded.delivered,
        opened = c.opened + excluded.opened, clicked = c.clicked + excluded.clicked, bounced = c.bounced + excluded.bounced,
        hard_bounced = c.hard_bounced + excluded.hard_bounced, unsubscribed = c.unsubscribed + excluded.unsubscribed,
        complained = c.complained + excluded.complained, opens = c.opens + excluded.opens, clicks = c.clicks + excluded.clicks
    ), by_device as (
      insert into public.heraldo_device_counts as c (campaign_id, workspace_id, day, device, browser, country, opens, clicks)
      select campaign_id, workspace_id, (at at time zone 'UTC')::date, coalesce(e ->> 'device', 'desktop'), coalesce(e ->> 'browser', 'Other'), '',
        count(*) filter (where event = 'opened'), count(*) filter (where event = 'clicked')
      from stamped where event in ('opened', 'clicked') group by 1, 2, 3, 4, 5, 6
      on conflict (campaign_id, day, device, browser, country) do update set opens = c.opens + excluded.opens, clicks = c.clicks + excluded.clicks
    ), opened as (
      insert into public.heraldo_open_events (workspace_id, campaign_id, subscriber_id, opened_at, device, browser)
      select workspace_id, campaign_id, subscriber_id, at, e ->> 'device', e ->> 'browser' from stamped where event = 'opened'
    ), clicked as (
      insert into public.heraldo_link_clicks (workspace_id, campaign_id, subscriber_id, url, clicked_at, device, browser)
      select workspace_id, campaign_id, subscriber_id, left(e ->> 'url', 2000), at, e ->> 'device', e ->> 'browser' from stamped where event = 'clicked'
    ), fed as (
      insert into public.heraldo_activity_feed (workspace_id, event_type, campaign_name, subscriber_email, detail, created_at)
      select s.workspace_id, case event when 'left' then 'unsubscribed' when 'failed' then 'bounced' else event end, c.name, s.email,
        case event when 'opened' then 'Opened it' when 'clicked' then 'Clicked ' || left(e ->> 'url', 200) when 'left' then 'Unsubscribed'
          when 'complained' then 'Reported it as spam' when 'replied' then 'Answered it' else coalesce(e ->> 'error', 'Could not be delivered') end, at
      from stamped s join public.heraldo_campaigns c on c.id = s.campaign_id
      where event in ('clicked', 'left', 'complained', 'bounced', 'replied') or event = 'opened' and before_opened is null or event = 'failed' and e ? 'bounce'
    ), left_behind as (
      insert into public.heraldo_send_errors as o (id, workspace_id, subscriber_email, campaign_name, error_type, error_message, severity)
      select s.id, s.workspace_id, s.email, c.name, case event when 'uncertain' then 'uncertain' else 'refused' end, coalesce(e ->> 'error', ''),
        case event when 'uncertain' then 'high' else 'medium' end
      from stamped s join public.heraldo_campaigns c on c.id = s.campaign_id
      where event = 'uncertain' or event = 'failed' and e ->> 'bounce' is distinct from 'hard'
      on conflict (id) do update set error_type = excluded.error_type, error_message = excluded.error_message,
        status = case when o.retry_count >= o.max_retries then 'failed' else 'pending' end
    ), mended as (
      update public.heraldo_send_errors o set status = 'resolved', resolved_at = now(), resolution = 'It was sent after all.'
      from stamped s where s.id = o.id and s.event = 'sent'
    ), reader as (
      update public.heraldo_subscribers r set
        unsubscribed_at = case when event in ('left', 'complained') then coalesce(r.unsubscribed_at, at) else r.unsubscribed_at end,
        lifecycle_stage = case event when 'complained' then 'churned' else r.lifecycle_stage end,
        bounce_type = coalesce(case when event in ('bounced', 'failed') then s.e ->> 'bounce' end, r.bounce_type)
      from stamped s where r.id = s.subscriber_id and (event in ('left', 'complained') or event in ('bounced', 'failed') and s.e ? 'bounce')
    )
    select l.mailing_id as job_id,
      count(*) filter (where s.event in ('sent', 'failed', 'uncertain', 'dropped') and s.before_status = 'waiting') as processed,
      count(*) filter (where s.event = 'sent') as sent,
      count(*) filter (where s.event in ('failed', 'uncertain')) as failed,
      count(*) filter (where s.bounced_at is not null and s.before_bounced is null) as bounced,
      min(s.e ->> 'error') filter (where s.event = 'held') as trouble, bool_or(s.event = 'sent') as flows
    from stamped s join public.mail_letters l on l.id = s.id group by 1
  loop
    update public.heraldo_send_jobs set processed = processed + v.processed, sent = sent + v.sent, failed = failed + v.failed, bounced = bounced + v.bounced,
      error_message = case when v.trouble is not null then 'The mail server can''t be reached at the moment. This goes on by itself. ' || v.trouble
        when v.flows then null else error_message end
    where id = v.job_id and (v.processed + v.bounced > 0 or v.trouble is not null);
    perform app.heraldo_finish(v.job_id, (select has_more from public.mailings where id = v.job_id));
  end loop;
end $$;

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
      select app.heraldo_fields(r, c) from public.heraldo_sends s join public.heraldo_subscribers r on r.id = s.subscriber_id
      join public.heraldo_campaigns c on c.id = s.campaign_id where s.id = l.id))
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

create or replace function app.heraldo_guard_subscriber() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_left timestamptz;
begin
  if tg_op = 'UPDATE' and not (old.unsubscribed_at is not null and new.unsubscribed_at is null or lower(new.email) <> lower(old.email)) then return new; end if;
  select created_at into v_left from public.heraldo_suppressions
  where workspace_id = new.workspace_id and entry_type = 'email' and value = lower(new.email) and source = 'reader';
  if found and new.unsubscribed_at is null then new.unsubscribed_at := v_left; end if;
  return new;
end $$;

create or replace function app.heraldo_count_members() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.heraldo_audiences a set subscriber_count = subscriber_count + n * case tg_op when 'INSERT' then 1 else -1 end
  from (select audience_id, count(*) as n from changed group by 1) c where a.id = c.audience_id;
  return null;
end $$;

create or replace function public.heraldo_add_to_audience(p_audience_id uuid, p_subscriber_ids uuid[]) returns int
language plpgsql security definer set search_path = '' as $$
declare v_audience public.heraldo_audiences;
begin
  select * into v_audience from public.heraldo_audiences where id = p_audience_id and workspace_id = any (app.my_workspaces('editor'));
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  return app.heraldo_join(v_audience, p_subscriber_ids);
end $$;

select app.offer('public.heraldo_add_to_audience(uuid,uuid[])', 'authenticated');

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
    -- One mailing asks them all, at the pace of the mail server.
    insert into public.mailings (id, workspace_id, app, is_automatic, has_more, from_name, from_email, subject, html, footer)
    select p_audience.id, p_audience.workspace_id, 'heraldo-confirm', true, true, nullif(s.sender_name, ''), nullif(s.sender_email, ''),
      'Please confirm your subscription',
      '<p>Hello,</p><p>you were added to “{{audience}}”. Please confirm that you want these emails:</p><p><a href="{{page_url}}">Yes, send them to me</a></p><p>If not, do nothing: you won''t hear from us.</p>',
      nullif(concat_ws(E'\n', nullif(s.company_name, ''), nullif(s.company_address, '')), '')
    from (values (1)) one left join public.heraldo_settings s on s.workspace_id = p_audience.workspace_id
    on conflict (id) do update set has_more = true, status = 'active';
    perform public.wake_mail();
  end if;
  return v_count;
end $$;

create or replace function app.heraldo_more_to_confirm(p_audience_id uuid, p_most int) returns boolean
language plpgsql set search_path = '' as $$
declare v_count int;
begin
  insert into public.mail_letters (mailing_id, email, fields)
  select p_audience_id, r.email, jsonb_build_object('audience', a.name)
  from public.heraldo_audience_subscribers m join public.heraldo_subscribers r on r.id = m.subscriber_id
    join public.heraldo_audiences a on a.id = m.audience_id
  where m.audience_id = p_audience_id and m.confirmed_at is null and r.unsubscribed_at is null
    and not app.is_suppressed(r.workspace_id, r.email)
    and not exists (select from public.mail_letters l where l.mailing_id = p_audience_id and lower(l.email) = lower(r.email))
  order by r.id limit p_most;
  get diagnostics v_count = row_count;
  return v_count = p_most;
end $$;

create or replace function app.heraldo_confirm_told(p_events jsonb) returns void language sql set search_path = '' as $$ select $$;

create or replace function public.heraldo_import_rows(
  p_workspace_id uuid, p_job_id uuid, p_job jsonb, p_columns text[], p_mode text, p_rows jsonb, p_audience_id uuid default null
) returns table (job_id uuid, imported int, updated int) language plpgsql security definer set search_path = '' as $$
declare
  v_ids uuid[];
  v_imported int;
  v_updated int;
  v_audience public.heraldo_audiences;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can import readers.' using errcode = '42501';
  end if;
  if jsonb_array_length(p_rows) > 500 then raise exception 'These are too many rows at once.' using errcode = 'PT413'; end if;
  job_id := p_job_id;
  if job_id is null then
    insert into public.heraldo_import_jobs (workspace_id, name, source, file_name, file_size, audience_name, tag_imports, total_rows, created_by)
    select p_workspace_id, coalesce(name, file_name, 'Import'), coalesce(source, 'csv'), file_name, coalesce(file_size, 0),
      (select a.name from public.heraldo_audiences a where a.id = p_audience_id), coalesce(tag_imports, '{}'), coalesce(total_rows, 0), auth.uid()
    from jsonb_populate_record(null::public.heraldo_import_jobs, p_job) returning id into job_id;
  elsif not exists (select from public.heraldo_import_jobs where id = p_job_id and workspace_id = p_workspace_id and status = 'processing') then
    raise exception 'This import has ended.' using errcode = 'PT409';
  end if;

  with row as (
    select * from jsonb_to_recordset(p_rows) as r (email text, first_name text, last_name text, phone text, tags text[], custom_fields jsonb)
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
      select s.id from public.heraldo_subscribers s join jsonb_to_recordset(p_rows) as r (email text) on lower(s.email) = r.email
      where s.workspace_id = p_workspace_id)) where v_audience.id is not null;
  end if;
  imported := v_imported + v_updated;
  updated := v_updated;
  update public.heraldo_import_jobs j set imported = j.imported + v_imported + v_updated, updated = j.updated + v_updated,
    duplicates = j.duplicates + jsonb_array_length(p_rows) - v_imported - v_updated where id = job_id;
  return next;
end $$;

select app.offer('public.heraldo_import_rows(uuid,uuid,jsonb,text[],text,jsonb,uuid)', 'authenticated');

create or replace function public.heraldo_end_import(p_job_id uuid, p_skipped int, p_errors int) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.heraldo_import_jobs set skipped = p_skipped, errors = p_errors,
    status = case when p_errors > 0 then 'completed_with_errors' else 'completed' end
  where id = p_job_id and workspace_id = any (app.my_workspaces('editor')) and status = 'processing';
end $$;

select app.offer('public.heraldo_end_import(uuid,int,int)', 'authenticated');

create or replace function public.heraldo_count_segment(p_workspace_id uuid, p_conditions jsonb) returns int
language plpgsql stable security definer set search_path = '' as $$
declare v_count int;
begin
  if p_workspace_id <> all (app.my_workspaces()) then raise exception 'You''re not a member of this workspace.' using errcode = '42501'; end if;
  execute format('select count(*) from public.heraldo_subscribers r where r.workspace_id = $1 and r.unsubscribed_at is null and %s',
    app.filter_sql('public.heraldo_subscribers', p_conditions)) into v_count using p_workspace_id;
  return v_count;
end $$;

select app.offer('public.heraldo_count_segment(uuid,jsonb)', 'authenticated');

create or replace function public.heraldo_refresh_segment(p_id uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_segment public.heraldo_segments;
  v_count int;
begin
  select * into v_segment from public.heraldo_segments where id = p_id and workspace_id = any (app.my_workspaces('editor'));
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  v_count := public.heraldo_count_segment(v_segment.workspace_id, v_segment.conditions);
  update public.heraldo_segments set match_count = v_count, last_refreshed_at = now() where id = p_id;
  return v_count;
end $$;

select app.offer('public.heraldo_refresh_segment(uuid)', 'authenticated');

create or replace function public.heraldo_find_readers(
  p_workspace_id uuid, p_search text default '', p_audience_id uuid default null, p_conditions jsonb default null, p_from int default 0, p_most int default 100
) returns table (reader jsonb, total int) language plpgsql stable security definer set search_path = '' as $$
declare
  v_where text := app.filter_sql('public.heraldo_subscribers', coalesce(p_conditions, '{}'));
  v_total int;
begin
  if p_workspace_id <> all (app.my_workspaces()) then raise exception 'You''re not a member of this workspace.' using errcode = '42501'; end if;
  if trim(p_search) <> '' then
    v_where := v_where || format(' and strpos(lower(concat_ws('' '', r.email, r.first_name, r.last_name, array_to_string(r.tags, '' ''))), %L) > 0', lower(trim(p_search)));
  end if;
  if p_audience_id is not null then
    v_where := v_where || format(' and exists (select from public.heraldo_audience_subscribers a where a.audience_id = %L and a.subscriber_id = r.id)', p_audience_id);
  end if;
  execute format('select count(*) from public.heraldo_subscribers r where r.workspace_id = $1 and %s', v_where) into v_total using p_workspace_id;
  return query execute format('select to_jsonb(r), $2 from public.heraldo_subscribers r where r.workspace_id = $1 and %s
    order by r.created_at desc, r.id offset $3 limit $4', v_where) using p_workspace_id, v_total, p_from, least(p_most, 500);
end $$;

select app.offer('public.heraldo_find_readers(uuid,text,uuid,jsonb,int,int)', 'authenticated');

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

  perform app.heraldo_plan(p_workspace_id) where exists (select from public.heraldo_subscribers where workspace_id = p_workspace_id);
end $$;

select app.offer('public.heraldo_daily(uuid)', 'service_role');

create or replace function app.heraldo_run_rule(p_rule public.heraldo_engagement_rules) returns int
language plpgsql set search_path = '' as $$
declare
  v_filter constant jsonb := jsonb_build_object('logic', 'and', 'conditions', jsonb_build_array(
    jsonb_build_object('field', p_rule.trigger_field, 'operator', p_rule.operator, 'value', p_rule.threshold)));
  v_ids uuid[];
begin
  -- One that is unfinished would act on everyone.
  if app.filter_gap('public.heraldo_subscribers', v_filter) is not null then return 0; end if;
  execute format('select array_agg(r.id) from public.heraldo_subscribers r where r.workspace_id = $1 and r.unsubscribed_at is null and %s
    and not exists (select from app.heraldo_rule_acts a where a.rule_id = $2 and a.subscriber_id = r.id and a.acted_at > now() - $3 * interval ''1 day'')',
    app.filter_sql('public.heraldo_subscribers', v_filter)) into v_ids using p_rule.workspace_id, p_rule.id, p_rule.cooldown_days;
  update public.heraldo_subscribers set
    tags = case p_rule.action_type when 'add_tag' then array_remove(tags, p_rule.action_value) || p_rule.action_value
      when 'remove_tag' then array_remove(tags, p_rule.action_value) else tags end,
    lifecycle_stage = case p_rule.action_type when 'set_stage' then p_rule.action_value else lifecycle_stage end
  where id = any (v_ids);
  insert into app.heraldo_rule_acts (rule_id, subscriber_id) select p_rule.id, unnest(v_ids)
  on conflict (rule_id, subscriber_id) do update set acted_at = now();
  update public.heraldo_engagement_rules set last_run_at = now() where id = p_rule.id;
  return coalesce(array_length(v_ids, 1), 0);
end $$;

create or replace function app.heraldo_plan(p_workspace_id uuid) returns boolean language sql set search_path = '' as $$
  select public.schedule_work('heraldo-daily', jsonb_build_object('workspace_id', p_workspace_id),
    date_trunc('day', now(), 'UTC') + interval '1 day 10 minutes', p_workspace_id || ' ' || (now() at time zone 'UTC')::date)
$$;

create or replace function app.heraldo_plan_day() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.heraldo_plan(workspace_id) from (select distinct workspace_id from added) w;
  return null;
end $$;

create or replace function public.heraldo_reader_page(p_letter_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('email', l.email, 'company', coalesce(nullif(s.company_name, ''), w.name), 'sections', s.preference_sections,
    'asks_to_confirm', exists (select from public.heraldo_audience_subscribers a where a.audience_id = m.id and a.subscriber_id = r.id and a.confirmed_at is null),
    'has_left', app.is_suppressed(m.workspace_id, l.email) or r.unsubscribed_at is not null,
    'preferences', (select to_jsonb(p) - 'workspace_id' - 'subscriber_id' from public.heraldo_subscriber_preferences p where p.subscriber_id = r.id))
  from public.mail_letters l join public.mailings m on m.id = l.mailing_id join public.workspaces w on w.id = m.workspace_id
    left join public.heraldo_settings s on s.workspace_id = m.workspace_id
    left join public.heraldo_subscribers r on r.workspace_id = m.workspace_id and lower(r.email) = lower(l.email)
  where l.id = p_letter_id limit 1
$$;

select app.offer('public.heraldo_reader_page(uuid)', 'service_role');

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
  if (p_choices ->> 'back')::boolean then
    delete from public.heraldo_suppressions where workspace_id = v_workspace and entry_type = 'email' and value = v_email and source = 'reader';
    update public.heraldo_subscribers set unsubscribed_at = null, lifecycle_stage = 'reactivated' where id = v_reader;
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
set check_function_bodies = on;
-- End of the functions.

create trigger guard_campaign before insert or update or delete on public.heraldo_campaigns
  for each row when (current_user = 'authenticated') execute function app.heraldo_guard_campaign();
create trigger guard_subscriber before insert or update on public.heraldo_subscribers
  for each row execute function app.heraldo_guard_subscriber();
create trigger plan_day after insert on public.heraldo_subscribers
  referencing new table as added for each statement execute function app.heraldo_plan_day();
create trigger count_members after insert on public.heraldo_audience_subscribers
  referencing new table as changed for each statement execute function app.heraldo_count_members();
create trigger count_fewer_members after delete on public.heraldo_audience_subscribers
  referencing old table as changed for each statement execute function app.heraldo_count_members();

-- A plan that names a campaign is that campaign's own: it is made and ended with the campaign's sending.
create policy plan_with_campaign on public.heraldo_scheduled_sends as restrictive for insert to authenticated with check (campaign_id is null);
create policy keep_plan on public.heraldo_scheduled_sends as restrictive for update to authenticated
  using (campaign_id is null or status = 'cancelled') with check (campaign_id is null or status = 'cancelled');
create policy end_plan on public.heraldo_scheduled_sends as restrictive for delete to authenticated
  using (campaign_id is null or status = 'cancelled');

select app.open_mail('heraldo', 'app.heraldo_told', 'app.heraldo_more');
select app.open_mail('heraldo-confirm', 'app.heraldo_confirm_told', 'app.heraldo_more_to_confirm');

-- Booking and meetings: when people can be booked, what was booked, and what was said.

-- A booking name leads customers to whoever had it once, and never to anybody else.
create table app.booking_names (
  name text primary key,
  user_id uuid references auth.users (id) on delete set null
);
create index on app.booking_names (user_id);
insert into app.booking_names select distinct on (lower(username)) lower(username), user_id from public.profiles
where username ~* '^[a-z0-9]([a-z0-9-]*[a-z0-9])?$' and length(username) >= 3 order by lower(username), created_at;
update public.profiles p set username = n.name from app.booking_names n where n.user_id = p.user_id and lower(p.username) = n.name;
update public.profiles p set username = null
where username is not null and not exists (select from app.booking_names n where n.user_id = p.user_id and n.name = p.username);

create table public.daymark_settings (
  user_id uuid primary key default auth.uid() references auth.users (id) on delete cascade,
  -- By which hours and absences are read.
  timezone text check (length(timezone) <= 100),
  -- Meetings begin on these minutes; by their length without.
  step_minutes int check (step_minutes in (5, 10, 15, 20, 30, 60)),
  -- Counts whatever changes when this person is free: a booking that was worked out before a change is worked out anew.
  version bigint not null default 1
);

create table public.user_calendars (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 100),
  description text check (length(description) <= 500),
  color text not null default '#6366f1' check (color ~ '^#[0-9a-fA-F]{6}$'),
  is_default boolean not null default false,
  created_at timestamptz not null default now(),
  unique (id, user_id)
);
create unique index on public.user_calendars (user_id) where is_default;

create table public.daymark_hours (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  -- Of one calendar; without one they hold for all that have none of their own.
  calendar_id uuid,
  -- 0 is Sunday.
  weekday int not null check (weekday between 0 and 6),
  slots jsonb not null default '[]',
  foreign key (calendar_id, user_id) references public.user_calendars (id, user_id) on delete cascade,
  unique nulls not distinct (user_id, calendar_id, weekday)
);

create table public.daymark_out_of_office (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  start_date date not null,
  end_date date not null,
  reason text check (length(reason) <= 500),
  forward_to_user_id uuid references auth.users (id) on delete set null,
  workspace_id uuid references public.workspaces (id) on delete set null,
  check (end_date >= start_date)
);
create index on public.daymark_out_of_office (user_id, end_date);

create table public.daymark_teams (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 100),
  description text check (length(description) <= 500),
  color text not null default '#6366f1' check (color ~ '^#[0-9a-fA-F]{6}$'),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.daymark_teams (workspace_id);

create table public.daymark_team_members (
  id uuid primary key default gen_random_uuid(),
  team_id uuid not null references public.daymark_teams (id) on delete cascade,
  user_id uuid not null references auth.users (id) on delete cascade,
  priority int not null default 0,
  is_active boolean not null default true,
  unique (team_id, user_id)
);
create index on public.daymark_team_members (user_id);

create table public.meeting_types (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  -- On whose page it stands.
  created_by uuid not null default auth.uid() references auth.users (id) on delete cascade,
  -- Their links lead here still.
  former_owners uuid[] not null default '{}',
  title text not null check (trim(title) <> '' and length(title) <= 200),
  slug text not null default '' check (length(slug) <= 100),
  description text not null default '' check (length(description) <= 5000),
  duration_minutes int not null default 30 check (duration_minutes between 5 and 1440),
  available_durations int[] check (cardinality(available_durations) <= 20 and 5 <= all (available_durations) and 1440 >= all (available_durations)),
  color text not null default '#6366f1' check (color ~ '^#[0-9a-fA-F]{6}$'),
  location_type text not null default 'video_call' check (location_type in ('video_call', 'in_person', 'phone', 'zoom', 'teams', 'google_meet')),
  location_details text not null default '' check (length(location_details) <= 1000),
  buffer_before_minutes int not null default 0 check (buffer_before_minutes between 0 and 1440),
  buffer_after_minutes int not null default 0 check (buffer_after_minutes between 0 and 1440),
  min_notice_hours int not null default 24 check (min_notice_hours between 0 and 8760),
  max_days_ahead int not null default 60 check (max_days_ahead between 0 and 730),
  scheduling_mode text not null default 'individual' check (scheduling_mode in ('individual', 'round_robin', 'collective')),
  allowed_timezones text[] check (cardinality(allowed_timezones) <= 600),
  requires_confirmation boolean not null default false,
  is_group_booking boolean not null default false,
  spots_per_slot int not null default 1 check (spots_per_slot between 1 and 1000),
  max_attendees int not null default 1 check (max_attendees between 1 and 50),
  show_remaining_spots boolean not null default true,
  calendar_id uuid references public.user_calendars (id) on delete set null,
  team_id uuid references public.daymark_teams (id) on delete set null,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (created_by, slug)
);
create index on public.meeting_types (workspace_id);
create index on public.meeting_types (calendar_id) where calendar_id is not null;
create index on public.meeting_types (team_id) where team_id is not null;
create index on public.meeting_types using gin (former_owners) where former_owners <> '{}';

create table public.team_meeting_members (
  id uuid primary key default gen_random_uuid(),
  meeting_type_id uuid not null references public.meeting_types (id) on delete cascade,
  user_id uuid not null references auth.users (id) on delete cascade,
  priority int not null default 0,
  is_active boolean not null default true,
  unique (meeting_type_id, user_id)
);
create index on public.team_meeting_members (user_id);

create table public.meeting_type_questions (
  id uuid primary key default gen_random_uuid(),
  meeting_type_id uuid not null references public.meeting_types (id) on delete cascade,
  -- A question that the app knows by itself: it is asked while its row is here.
  built_in text check (built_in in ('name', 'email', 'phone', 'company', 'notes')),
  label text not null check (trim(label) <> '' and length(label) <= 500),
  question_type text not null default 'text' check (length(question_type) <= 50),
  is_required boolean not null default true,
  placeholder text check (length(placeholder) <= 300),
  options text[] check (cardinality(options) <= 100),
  display_order int not null default 0,
  unique (meeting_type_id, built_in)
);

create table public.bookings (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  meeting_type_id uuid references public.meeting_types (id) on delete set null,
  -- What was booked, as it was called then.
  title text not null,
  host_user_id uuid references auth.users (id) on delete set null,
  -- All who meet the guest, the main host first.
  host_ids uuid[] not null,
  starts_at timestamptz not null,
  ends_at timestamptz not null check (ends_at > starts_at),
  -- Kept free before and after, as it was when it was booked.
  buffer_before_minutes int not null default 0,
  buffer_after_minutes int not null default 0,
  status text not null default 'confirmed' check (status in ('pending', 'confirmed', 'cancelled', 'rejected', 'expired', 'no_show')),
  series_id uuid,
  guest_name text not null check (trim(guest_name) <> '' and length(guest_name) <= 200),
  guest_email text not null check (guest_email ~ '^[^@\s]+@[^@\s]+$' and length(guest_email) <= 320),
  guest_timezone text check (length(guest_timezone) <= 100),
  guest_notes text check (length(guest_notes) <= 5000),
  answers jsonb not null default '[]' check (jsonb_typeof(answers) = 'array' and length(answers::text) <= 100000),
  additional_attendees jsonb check (jsonb_typeof(additional_attendees) = 'array' and length(additional_attendees::text) <= 50000),
  location_type text not null default 'video_call',
  location text not null default '',
  meeting_url text check (meeting_url ~* '^https?://'),
  cancellation_reason text check (length(cancellation_reason) <= 2000),
  reschedule_count int not null default 0,
  -- Calendars take a file for newer by this.
  sequence int not null default 0,
  -- One press of a guest's, however often it arrives.
  request_id uuid unique,
  token text not null default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  is_active boolean not null default true,
  expires_at timestamptz generated always as (ends_at) stored,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.bookings using gin (host_ids);
create index on public.bookings (workspace_id, starts_at);
create index on public.bookings (starts_at) where status in ('pending', 'confirmed');
create index on public.bookings (host_user_id);
create index on public.bookings (meeting_type_id);

create table public.daymark_notification_preferences (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null unique default auth.uid() references auth.users (id) on delete cascade,
  email_confirmation boolean not null default true,
  email_cancellation boolean not null default true,
  email_reschedule boolean not null default true,
  email_reminder boolean not null default true,
  email_followup boolean not null default false,
  reminder_hours numeric not null default 24 check (reminder_hours between 0 and 720),
  followup_delay_hours numeric not null default 24 check (followup_delay_hours between 0 and 720),
  followup_message text not null default '' check (length(followup_message) <= 5000),
  notify_as_host boolean not null default true,
  notify_as_guest boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table public.daymark_booking_workflows (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  workflow_type text not null check (workflow_type in ('buffer_time', 'booking_limit', 'webhook', 'auto_redirect', 'confirmation_redirect')),
  config jsonb not null default '{}' check (jsonb_typeof(config) = 'object' and length(config::text) <= 20000),
  meeting_type_id uuid references public.meeting_types (id) on delete cascade,
  is_enabled boolean not null default true,
  -- Of a webhook: taken out of what people read.
  secret text check (length(secret) <= 500),
  url text generated always as (config ->> 'url') stored,
  enabled boolean generated always as (is_enabled) stored,
  created_at timestamptz not null default now()
);
create index on public.daymark_booking_workflows (user_id);
create index on public.daymark_booking_workflows (meeting_type_id) where meeting_type_id is not null;

-- Calendars and video services elsewhere, by which account they open.
create table public.daymark_connections (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  provider text not null check (provider in ('google', 'microsoft', 'zoom')),
  account_id uuid not null references public.connected_accounts (id) on delete cascade,
  address text not null default '',
  has_calendar boolean not null default false,
  has_video boolean not null default false,
  -- Shows its events, and keeps their hours free.
  sync_enabled boolean not null default true,
  read_at timestamptz,
  error text,
  created_at timestamptz not null default now(),
  unique (user_id, provider)
);
create index on public.daymark_connections (account_id);

-- When a calendar elsewhere says that somebody is busy, and never with what.
create table public.daymark_busy_times (
  id uuid primary key default gen_random_uuid(),
  connection_id uuid not null references public.daymark_connections (id) on delete cascade,
  user_id uuid not null references auth.users (id) on delete cascade,
  starts_at timestamptz not null,
  ends_at timestamptz not null
);
create index on public.daymark_busy_times (user_id, ends_at);
create index on public.daymark_busy_times (connection_id);

create table public.workspace_meetings (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  title text not null check (trim(title) <> '' and length(title) <= 300),
  description text check (length(description) <= 10000),
  starts_at timestamptz not null,
  ends_at timestamptz not null check (ends_at > starts_at),
  -- Whose clocks a series follows.
  timezone text not null default 'UTC' check (length(timezone) <= 100),
  meeting_link text check (meeting_link ~* '^https?://' and length(meeting_link) <= 2000),
  location text check (length(location) <= 500),
  recurrence_type text not null default 'none' check (recurrence_type in ('none', 'daily', 'weekly', 'monthly')),
  recurrence_end_date date,
  reminder_minutes int check (reminder_minutes between 0 and 40320),
  -- Who is reminded and counts as busy: whoever planned it, and those whom its description names.
  people uuid[] not null default '{}',
  reminded_until timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.workspace_meetings (workspace_id, starts_at);
create index on public.workspace_meetings using gin (people);

create table public.gatheron_folders (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  parent_id uuid references public.gatheron_folders (id) on delete set null,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.gatheron_folders (workspace_id);
create index on public.gatheron_folders (parent_id) where parent_id is not null;

create table public.gatheron_tags (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 100),
  color text not null default '#6366f1' check (color ~ '^#[0-9a-fA-F]{6}$'),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.gatheron_tags (workspace_id);

create table public.gatheron_recordings (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  title text not null check (trim(title) <> '' and length(title) <= 300),
  description text check (length(description) <= 10000),
  -- The key of a file that its author has stored.
  file_url text not null unique check (length(file_url) <= 500),
  file_name text not null default '' check (length(file_name) <= 500),
  file_size bigint not null default 0,
  mime_type text not null default 'audio/webm' check (length(mime_type) <= 100),
  source text not null default 'upload' check (length(source) <= 50),
  status text not null default 'uploaded' check (status in ('uploaded', 'processing', 'transcribing', 'analyzing', 'ready', 'failed')),
  -- Why it couldn't be written down.
  problem text,
  duration_seconds int check (duration_seconds >= 0),
  meeting_id uuid references public.workspace_meetings (id) on delete set null,
  folder_id uuid references public.gatheron_folders (id) on delete set null,
  is_starred boolean not null default false,
  is_archived boolean not null default false,
  -- For its author and those they share it with.
  is_private boolean not null default false,
  deleted_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  recorded_at timestamptz not null default now(),
  created_at timestamptz not null default now()
);
create index on public.gatheron_recordings (workspace_id, created_at desc);
create index on public.gatheron_recordings (folder_id) where folder_id is not null;
create index on public.gatheron_recordings (meeting_id) where meeting_id is not null;
create index on public.gatheron_recordings (created_by);
create index on public.gatheron_recordings (deleted_at) where deleted_at is not null;

create table public.gatheron_recording_tags (
  id uuid primary key default gen_random_uuid(),
  recording_id uuid not null references public.gatheron_recordings (id) on delete cascade,
  tag_id uuid not null references public.gatheron_tags (id) on delete cascade,
  unique (recording_id, tag_id)
);
create index on public.gatheron_recording_tags (tag_id);

create table public.gatheron_shared_recordings (
  id uuid primary key default gen_random_uuid(),
  recording_id uuid not null references public.gatheron_recordings (id) on delete cascade,
  shared_with_email text check (shared_with_email = lower(trim(shared_with_email)) and length(shared_with_email) <= 320),
  -- Whether what was said can be read along.
  permission_level text not null default 'view' check (permission_level in ('listen', 'view')),
  is_public boolean not null default false,
  share_token text not null default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  token text generated always as (case when is_public then share_token end) stored,
  is_active boolean not null default true,
  expires_at timestamptz,
  shared_by uuid default auth.uid() references auth.users (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete cascade,
  created_at timestamptz not null default now(),
  check (is_public = (shared_with_email is null))
);
create index on public.gatheron_shared_recordings (recording_id);
create index on public.gatheron_shared_recordings (shared_with_email) where shared_with_email is not null;

create table public.gatheron_transcripts (
  id uuid primary key default gen_random_uuid(),
  recording_id uuid not null unique references public.gatheron_recordings (id) on delete cascade,
  language text,
  speakers text[] not null default '{}',
  -- How far a text that is still being written has come.
  done_seconds numeric not null default 0,
  is_whole boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table public.gatheron_segments (
  id uuid primary key default gen_random_uuid(),
  transcript_id uuid not null references public.gatheron_transcripts (id) on delete cascade,
  position int not null,
  speaker text not null default '',
  start_time numeric not null,
  end_time numeric not null,
  text text not null,
  -- For the search, which would take seconds if it read each text anew.
  words tsvector generated always as (to_tsvector('simple', text)) stored,
  confidence real,
  unique (transcript_id, position)
);
create index on public.gatheron_segments using gin (words) with (fastupdate = off);

create table public.gatheron_sentiment (
  id uuid primary key default gen_random_uuid(),
  transcript_id uuid not null references public.gatheron_transcripts (id) on delete cascade,
  segment_index int not null,
  sentiment text not null check (sentiment in ('positive', 'neutral', 'negative')),
  created_at timestamptz not null default now(),
  unique (transcript_id, segment_index)
);

create table public.gatheron_topics (
  id uuid primary key default gen_random_uuid(),
  transcript_id uuid not null references public.gatheron_transcripts (id) on delete cascade,
  topic text not null check (length(topic) <= 200),
  start_time numeric not null default 0,
  end_time numeric,
  created_at timestamptz not null default now()
);
create index on public.gatheron_topics (transcript_id);

create table public.gatheron_highlights (
  id uuid primary key default gen_random_uuid(),
  transcript_id uuid not null references public.gatheron_transcripts (id) on delete cascade,
  timestamp_start numeric not null,
  timestamp_end numeric not null,
  label text not null default '' check (length(label) <= 300),
  note text check (length(note) <= 5000),
  color text check (length(color) <= 50),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.gatheron_highlights (transcript_id);

create table public.gatheron_summaries (
  id uuid primary key default gen_random_uuid(),
  transcript_id uuid not null references public.gatheron_transcripts (id) on delete cascade,
  summary_type text not null default 'overview' check (length(summary_type) <= 50),
  content text not null default '' check (length(content) <= 200000),
  is_edited boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.gatheron_summaries (transcript_id);

create table public.gatheron_action_items (
  id uuid primary key default gen_random_uuid(),
  recording_id uuid not null references public.gatheron_recordings (id) on delete cascade,
  text text not null check (trim(text) <> '' and length(text) <= 2000),
  status text not null default 'pending' check (length(status) <= 30),
  priority text not null default 'medium' check (length(priority) <= 30),
  assignee_name text check (length(assignee_name) <= 200),
  due_date date,
  source text not null default 'manual' check (length(source) <= 30),
  -- People have worked with it, so that a new reading of the recording leaves it alone.
  is_touched boolean not null default false,
  completed_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.gatheron_action_items (recording_id);

alter table public.webhook_deliveries alter column workspace_id drop not null;

-- Parts of large files, until they are whole.
insert into storage.buckets (id, name, public, file_size_limit) values ('orvane-parts', 'orvane-parts', false, 104857600);

-- What a recognizer has written so far.
create table app.gatheron_drafts (
  recording_id uuid not null references public.gatheron_recordings (id) on delete cascade,
  until numeric not null,
  segments jsonb not null,
  primary key (recording_id, until)
);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.booking_changed() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.daymark_touch(new.host_ids || case when tg_op = 'UPDATE' then old.host_ids else '{}' end);
  return null;
end $$;

create or replace function app.lock_hosts(p_versions jsonb) returns void language plpgsql security definer set search_path = '' as $$
declare v_versions jsonb;
begin
  select jsonb_object_agg(user_id, version) into v_versions from (
    select user_id, version from public.daymark_settings
    where user_id in (select key::uuid from jsonb_object_keys(p_versions) key) order by user_id for update) s;
  if v_versions is distinct from p_versions then
    raise exception 'Something has changed in this calendar meanwhile. Please try again.' using errcode = 'PT409', detail = 'changed';
  end if;
end $$;

create or replace function app.plan_booking(p public.bookings) returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.daymark_notification_preferences;
  v_about constant jsonb := jsonb_build_object('booking_id', p.id, 'sequence', p.sequence);
begin
  select * into v from public.daymark_notification_preferences where user_id = p.host_user_id;
  if p.status = 'pending' then
    perform public.schedule_work('daymark-lapse', v_about, p.starts_at, p.id || ' ' || p.sequence);
  elsif p.status = 'confirmed' then
    if p.starts_at - coalesce(v.reminder_hours, 24) * interval '1 hour' > now() then
      perform public.schedule_work('daymark-letters', v_about || '{"event": "reminder"}', p.starts_at - coalesce(v.reminder_hours, 24) * interval '1 hour',
        'reminder ' || p.id || ' ' || p.sequence);
    end if;
    perform public.schedule_work('daymark-letters', v_about || '{"event": "followup"}', p.ends_at + coalesce(v.followup_delay_hours, 24) * interval '1 hour',
      'followup ' || p.id || ' ' || p.sequence);
  end if;
end $$;

create or replace function app.tell_of_booking(p public.bookings, p_event text, p_by text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_data constant jsonb := jsonb_build_object('id', p.id, 'event_type', p.title, 'status', p.status, 'starts_at', p.starts_at, 'ends_at', p.ends_at,
    'location', p.location, 'meeting_url', p.meeting_url, 'cancellation_reason', p.cancellation_reason, 'reschedule_count', p.reschedule_count);
begin
  perform public.schedule_work('daymark-letters',
    jsonb_build_object('booking_id', p.id, 'sequence', p.sequence, 'event', p_event, 'by_guest', p_by is not null, 'starts_at', p.starts_at),
    now(), p_event || ' ' || p.id || ' ' || p.sequence);
  perform app.happened(p, p_event, p.host_ids, jsonb_build_object('by', p_by, 'notice', case p_event
    when 'created' then 'New booking' when 'requested' then 'Somebody asks for a meeting' when 'rescheduled' then 'Booking moved'
    when 'cancelled' then 'Booking cancelled' when 'expired' then 'A request has lapsed' else null end,
    'message', p.title || ' · ' || p.guest_name));
  for v in
    select id, config from public.daymark_booking_workflows
    where user_id = any (p.host_ids) and workflow_type = 'webhook' and is_enabled and (meeting_type_id is null or meeting_type_id = p.meeting_type_id)
      and config -> 'events' ? ('booking_' || p_event)
  loop
    perform app.queue_delivery('daymark', null, v.id, 'booking_' || p_event, v_data || case when v.config -> 'include_guest_details' = 'false' then '{}'
      else jsonb_build_object('guest_name', p.guest_name, 'guest_email', p.guest_email) end);
  end loop;
end $$;

create or replace function public.book_meeting(p_booking jsonb, p_versions jsonb) returns public.bookings
language plpgsql security definer set search_path = '' as $$
declare
  v public.bookings;
  v_new constant public.bookings := jsonb_populate_record(null::public.bookings, p_booking);
begin
  perform app.lock_hosts(p_versions);
  -- The same press, sent again.
  select * into v from public.bookings where request_id = v_new.request_id;
  if found then return v; end if;
  insert into public.bookings (workspace_id, meeting_type_id, title, host_user_id, host_ids, starts_at, ends_at, buffer_before_minutes, buffer_after_minutes,
    status, guest_name, guest_email, guest_timezone, guest_notes, answers, additional_attendees, location_type, location, request_id)
  values (v_new.workspace_id, v_new.meeting_type_id, v_new.title, v_new.host_ids[1], v_new.host_ids, v_new.starts_at, v_new.ends_at,
    v_new.buffer_before_minutes, v_new.buffer_after_minutes, v_new.status, v_new.guest_name, lower(trim(v_new.guest_email)), v_new.guest_timezone, v_new.guest_notes,
    coalesce(v_new.answers, '[]'), v_new.additional_attendees, v_new.location_type, coalesce(v_new.location, ''), v_new.request_id)
  returning * into v;
  perform app.plan_booking(v);
  perform app.tell_of_booking(v, case v.status when 'pending' then 'requested' else 'created' end, v.guest_name);
  return v;
end $$;

select app.offer('public.book_meeting(jsonb,jsonb)', 'service_role');

create or replace function public.find_booking(p_request_id uuid) returns setof public.bookings language sql stable security definer set search_path = '' as $$
  select * from public.bookings where request_id = p_request_id
$$;

select app.offer('public.find_booking(uuid)', 'service_role');

create or replace function public.move_booking(
  p_id uuid, p_starts_at timestamptz, p_ends_at timestamptz, p_versions jsonb, p_by_guest boolean
) returns public.bookings language plpgsql security definer set search_path = '' as $$
declare v public.bookings;
begin
  perform app.lock_hosts(p_versions);
  select * into v from public.bookings where id = p_id and status in ('pending', 'confirmed') and ends_at > now();
  if not found then raise exception 'This booking has ended, so it can’t be moved.' using errcode = 'PT409', detail = 'ended'; end if;
  -- Sent twice.
  if v.starts_at = p_starts_at and v.ends_at = p_ends_at then return v; end if;
  update public.bookings b set starts_at = p_starts_at, ends_at = p_ends_at, sequence = sequence + 1, reschedule_count = reschedule_count + 1,
    -- Another hour is another question to a host who wants to be asked.
    status = case when p_by_guest and (select requires_confirmation from public.meeting_types where id = b.meeting_type_id) then 'pending' else status end
  where id = p_id returning * into v;
  perform app.plan_booking(v);
  perform app.tell_of_booking(v, 'rescheduled', case when p_by_guest then v.guest_name end);
  return v;
end $$;

select app.offer('public.move_booking(uuid,timestamp with time zone,timestamp with time zone,jsonb,boolean)', 'service_role');

create or replace function app.settle_booking(p public.bookings, p_status text, p_reason text, p_by text default null) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v public.bookings;
begin
  update public.bookings b set status = p_status, sequence = sequence + 1,
    cancellation_reason = case when p_status in ('cancelled', 'rejected') then nullif(trim(p_reason), '') else cancellation_reason end
  where id = p.id and case p_status
    when 'confirmed' then status = 'pending' and ends_at > now() or status = 'no_show'
    when 'rejected' then status = 'pending'
    when 'expired' then status = 'pending'
    when 'cancelled' then status in ('pending', 'confirmed') and ends_at > now()
    when 'no_show' then status = 'confirmed' and starts_at <= now()
    else false end
  returning * into v;
  if not found then return false; end if;
  -- Somebody came after all: nobody needs a letter about that.
  if p.status = 'no_show' then return true; end if;
  if p_status = 'confirmed' then perform app.plan_booking(v); end if;
  perform app.tell_of_booking(v, case p_status when 'confirmed' then 'created' else p_status end, p_by);
  return true;
end $$;

create or replace function public.settle_bookings(p_ids uuid[], p_status text, p_reason text default null) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v public.bookings;
  v_count int := 0;
begin
  if p_status not in ('confirmed', 'rejected', 'cancelled', 'no_show') then raise exception 'A host can’t do that.' using errcode = '42501'; end if;
  for v in select * from public.bookings where id = any (p_ids) and host_ids @> array[auth.uid()] order by id limit 500 loop
    v_count := v_count + app.settle_booking(v, p_status, left(p_reason, 2000))::int;
  end loop;
  return v_count;
end $$;

select app.offer('public.settle_bookings(uuid[],text,text)', 'authenticated');

create or replace function public.cancel_as_guest(p_id uuid, p_reason text) returns boolean language sql security definer set search_path = '' as $$
  select app.settle_booking(b, 'cancelled', left(p_reason, 2000), b.guest_name) from public.bookings b where id = p_id
$$;

select app.offer('public.cancel_as_guest(uuid,text)', 'service_role');

create or replace function public.lapse_booking(p_id uuid, p_sequence int) returns void language sql security definer set search_path = '' as $$
  select app.settle_booking(b, 'expired', null, 'Time') from public.bookings b where id = p_id and sequence = p_sequence and starts_at <= now()
$$;

select app.offer('public.lapse_booking(uuid,int)', 'service_role');

create or replace function public.booking_for_guest(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', b.title, 'status', b.status, 'starts_at', b.starts_at, 'ends_at', b.ends_at, 'sequence', b.sequence,
    'guest_name', b.guest_name, 'guest_email', b.guest_email, 'guest_timezone', b.guest_timezone, 'location_type', b.location_type, 'location', b.location,
    'meeting_url', case when b.status = 'confirmed' then b.meeting_url end, 'cancellation_reason', b.cancellation_reason,
    'hosts', (select jsonb_agg(app.person_label(h) order by n) from unnest(b.host_ids) with ordinality u (h, n)),
    'branding', (select to_jsonb(p) - '{id,user_id,document_font,document_company_name,created_at,updated_at}'::text[]
      from public.booking_page_branding p where p.user_id = b.host_user_id),
    'can_move', b.meeting_type_id is not null, 'max_days_ahead', (select max_days_ahead from public.meeting_types where id = b.meeting_type_id),
    'after', (
      select coalesce(jsonb_agg(jsonb_build_object('type', workflow_type, 'config', config) order by meeting_type_id is null, created_at), '[]') from public.daymark_booking_workflows
      where user_id = b.host_user_id and is_enabled and workflow_type in ('auto_redirect', 'confirmation_redirect')
        and (meeting_type_id is null or meeting_type_id = b.meeting_type_id)))
  from public.bookings b where b.id = p_id
$$;

select app.offer('public.booking_for_guest(uuid)', 'service_role');

create or replace function public.booking_to_mail(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(b) || jsonb_build_object(
    'preferences', (select to_jsonb(p) from public.daymark_notification_preferences p where user_id = b.host_user_id),
    'guest_wants', coalesce((select notify_as_guest from public.daymark_notification_preferences p join auth.users u on u.id = p.user_id where lower(u.email) = b.guest_email), true),
    'look', (select to_jsonb(l) from public.booking_page_branding l where user_id = b.host_user_id),
    'hosts', (
      select coalesce(jsonb_agg(jsonb_build_object('id', h, 'name', app.person_label(h), 'email', u.email, 'timezone', coalesce(s.timezone, 'UTC'),
        'wants', coalesce(p.notify_as_host, true)) order by n), '[]')
      from unnest(b.host_ids) with ordinality x (h, n) join auth.users u on u.id = h
        left join public.daymark_settings s on s.user_id = h left join public.daymark_notification_preferences p on p.user_id = h))
  from public.bookings b where b.id = p_id
$$;

select app.offer('public.booking_to_mail(uuid)', 'service_role');

create or replace function public.note_meeting_url(p_id uuid, p_url text) returns text language sql security definer set search_path = '' as $$
  update public.bookings set meeting_url = coalesce(meeting_url, p_url) where id = p_id returning meeting_url
$$;

select app.offer('public.note_meeting_url(uuid,text)', 'service_role');

create or replace function app.heir_of(p_workspace_id uuid, p_user_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select user_id from public.workspace_members where workspace_id = p_workspace_id and user_id <> p_user_id and role in ('owner', 'admin')
  order by role = 'owner' desc, created_at, user_id limit 1
$$;

create or replace function app.hand_on_bookings(p_workspace_id uuid, p_user_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.bookings;
  v_next uuid;
begin
  for v in
    select * from public.bookings where workspace_id = p_workspace_id and host_ids @> array[p_user_id] and status in ('pending', 'confirmed') and ends_at > now()
    order by starts_at
  loop
    v_next := (
      select h from public.meeting_types t, unnest(app.hosts_of(t)) with ordinality u (h, n)
      where t.id = v.meeting_type_id and h <> p_user_id and h <> all (v.host_ids)
      order by exists (select from public.bookings o where o.host_ids @> array[h] and o.status in ('pending', 'confirmed') and o.starts_at < v.ends_at and o.ends_at > v.starts_at), n
      limit 1);
    if v_next is null and cardinality(v.host_ids) = 1 then v_next := app.heir_of(p_workspace_id, p_user_id); end if;
    if v_next is null and cardinality(v.host_ids) = 1 then continue; end if;
    update public.bookings set host_ids = ids, host_user_id = ids[1], sequence = sequence + 1
    from (select case when v_next is null then array_remove(v.host_ids, p_user_id) else array_replace(v.host_ids, p_user_id, v_next) end as ids) i
    where id = v.id returning bookings.* into v;
    perform app.plan_booking(v);
    perform app.tell_of_booking(v, 'handed_on');
  end loop;
  update public.meeting_types t set former_owners = former_owners || created_by, created_by = n.next
  from (select app.heir_of(p_workspace_id, p_user_id) as next) n
  where t.workspace_id = p_workspace_id and t.created_by = p_user_id and n.next is not null;
  delete from public.team_meeting_members h using public.meeting_types t where h.meeting_type_id = t.id and t.workspace_id = p_workspace_id and h.user_id = p_user_id;
  delete from public.daymark_team_members h using public.daymark_teams t where h.team_id = t.id and t.workspace_id = p_workspace_id and h.user_id = p_user_id;
end $$;

create or replace function app.host_leaves() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if (tg_op = 'DELETE' or new.role = 'guest') and exists (select from public.workspaces where id = old.workspace_id) then
    perform app.hand_on_bookings(old.workspace_id, old.user_id);
  end if;
  return null;
end $$;

create or replace function app.see_off_host() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.hand_on_bookings(workspace_id, old.id) from public.workspace_members where user_id = old.id;
  return old;
end $$;

create or replace function public.booking_choices(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'types', (
      select coalesce(jsonb_agg(jsonb_build_object('id', t.id, 'title', t.title, 'color', t.color) order by t.title), '[]') from public.meeting_types t
      where t.id in (select meeting_type_id from public.bookings where workspace_id = p_workspace_id and host_ids @> array[(select auth.uid())])),
    'emails', (
      select coalesce(jsonb_agg(guest_email order by guest_email), '[]') from (
        select guest_email from public.bookings where workspace_id = p_workspace_id and host_ids @> array[(select auth.uid())]
        group by 1 order by max(starts_at) desc limit 500) e))
$$;

select app.offer('public.booking_choices(uuid)', 'authenticated');

create or replace function public.booking_figures(p_workspace_id uuid, p_days int, p_zone text) returns jsonb language sql stable set search_path = '' as $$
  with own as materialized (
    select title, status, starts_at, ends_at, created_at, (starts_at at time zone p_zone) as at, created_at > now() - make_interval(days => p_days) as is_new
    from public.bookings b where workspace_id = p_workspace_id and host_ids @> array[(select auth.uid())]
      and created_at > now() - make_interval(days => 2 * p_days)
  ), new as (select * from own where is_new)
  select jsonb_build_object(
    'total', (select count(*) from new), 'totalBefore', (select count(*) from own where not is_new),
    'upcoming', (select count(*) from new where status = 'confirmed' and starts_at > now()),
    'confirmed', (select count(*) from new where status in ('confirmed', 'no_show')), 'cancelled', (select count(*) from new where status in ('cancelled', 'rejected', 'expired')),
    'noShows', (select count(*) from new where status = 'no_show'),
    'minutes', (select coalesce(sum(extract(epoch from ends_at - starts_at) / 60), 0)::int from new where status = 'confirmed'),
    'leadHours', (select coalesce(round(avg(extract(epoch from starts_at - created_at) / 3600)), 0) from new),
    'grid', (
      select jsonb_agg(counts order by d) from (
        select d, jsonb_agg(coalesce(n, 0) order by h) as counts
        from generate_series(0, 6) d cross join generate_series(0, 11) h left join (
          select extract(dow from at) as day, floor(extract(hour from at) / 2) as hour, count(*) as n from new where status <> 'cancelled' group by 1, 2) c
          on c.day = d and c.hour = h
        group by d) g),
    'types', (select coalesce(jsonb_agg(jsonb_build_object('name', title, 'count', n) order by n desc), '[]') from (select title, count(*) as n from new group by 1 order by 2 desc limit 10) t),
    'days', (
      select jsonb_agg(jsonb_build_object('day', d::date, 'count', coalesce(n, 0)) order by d)
      from generate_series((now() at time zone p_zone)::date - p_days + 1, (now() at time zone p_zone)::date, interval '1 day') d
        left join (select (created_at at time zone p_zone)::date as day, count(*) as n from new group by 1) c on c.day = d::date))
$$;

select app.offer('public.booking_figures(uuid,int,text)', 'authenticated');

create or replace function app.take_workflow_secret() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.workflow_type = 'webhook' then
    new.secret := case when new.config ? 'secret' and new.config ->> 'secret' <> '' then new.config ->> 'secret'
      when new.config -> 'has_secret' = 'false' then null when tg_op = 'UPDATE' then old.secret end;
    -- It went to whom it was for, and goes nowhere else.
    if tg_op = 'UPDATE' and new.secret = old.secret and new.config ->> 'url' is distinct from old.config ->> 'url' and coalesce(new.config ->> 'secret', '') = ''
      and lower(substring(new.config ->> 'url' from '^[^:]+://[^/?#]*')) is distinct from lower(substring(old.config ->> 'url' from '^[^:]+://[^/?#]*')) then
      new.secret := null;
    end if;
    new.config := (new.config - 'secret') || jsonb_build_object('has_secret', new.secret is not null);
  end if;
  if coalesce(new.config ->> 'url', '') <> '' and new.config ->> 'url' !~* '^https?://[^\s]+$' or coalesce(new.config ->> 'redirect_url', '') <> '' and new.config ->> 'redirect_url' !~* '^https?://[^\s]+$' then
    raise exception 'An address begins with https://.' using errcode = '23514';
  end if;
  if tg_op = 'UPDATE' then new.workflow_type := old.workflow_type; end if;
  return new;
end $$;

create or replace function public.let_booking_guest(p_about text, p_visitor text, p_most int) returns boolean
language sql security definer set search_path = '' as $$
  select app.let_visitor('daymark ' || p_about, p_visitor, p_most)
$$;

select app.offer('public.let_booking_guest(text,text,int)', 'service_role');

create or replace function app.daymark_touch(p_users uuid[]) returns void language sql security definer set search_path = '' as $$
  insert into public.daymark_settings as s (user_id)
  select id from auth.users where id = any (p_users) order by id
  on conflict (user_id) do update set version = s.version + 1
$$;

create or replace function app.daymark_changed() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.daymark_touch(array[case when tg_op <> 'INSERT' then old.user_id end, case when tg_op <> 'DELETE' then new.user_id end]);
  return null;
end $$;

create or replace function app.daymark_count_setting() returns trigger language plpgsql set search_path = '' as $$
begin
  new.version := old.version + 1;
  perform now() at time zone new.timezone;
  return new;
exception when invalid_parameter_value then
  raise exception 'This time zone isn’t known.' using errcode = '23514';
end $$;

create or replace function app.keep_booking_name() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.username := nullif(lower(trim(new.username)), '');
  if new.username is null then return new; end if;
  if new.username !~ '^[a-z0-9]([a-z0-9-]*[a-z0-9])?$' or length(new.username) not between 3 and 60 then
    raise exception 'Only lowercase letters, numbers, and hyphens. Min 3 characters.' using errcode = '23514';
  end if;
  insert into app.booking_names (name, user_id) values (new.username, new.user_id) on conflict do nothing;
  if not exists (select from app.booking_names where name = new.username and user_id = new.user_id) then
    raise exception 'This username is already taken. Please choose another.' using errcode = '23505';
  end if;
  return new;
end $$;

create or replace function public.is_booking_name_free(p_name text) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (select from app.booking_names where name = lower(trim(p_name)) and user_id is distinct from auth.uid())
$$;

select app.offer('public.is_booking_name_free(text)', 'authenticated');

create or replace function app.merged_hours(p_slots jsonb) returns jsonb language plpgsql immutable set search_path = '' as $$
declare
  v record;
  v_start text;
  v_end text;
  v_merged jsonb := '[]';
begin
  for v in select s ->> 'start' as begins, s ->> 'end' as ends from jsonb_array_elements(app.list(p_slots)) s order by 1, 2 loop
    if coalesce(v.begins !~ '^([01]\d|2[0-3]):[0-5]\d$' or v.ends !~ '^(([01]\d|2[0-3]):[0-5]\d|24:00)$' or v.ends <= v.begins, true) then
      raise exception 'Hours begin and end on the same day, and end after they begin.' using errcode = '23514';
    end if;
    if v_end >= v.begins then
      v_end := greatest(v_end, v.ends);
    else
      if v_start is not null then v_merged := v_merged || jsonb_build_object('start', v_start, 'end', v_end); end if;
      v_start := v.begins;
      v_end := v.ends;
    end if;
  end loop;
  return case when v_start is null then v_merged else v_merged || jsonb_build_object('start', v_start, 'end', v_end) end;
end $$;

create or replace function public.save_booking_hours(p_days jsonb, p_zone text, p_calendar_id uuid default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_user_id constant uuid := auth.uid();
begin
  if p_calendar_id is not null and not exists (select from public.user_calendars where id = p_calendar_id and user_id = v_user_id) then
    raise exception 'This calendar isn’t yours.' using errcode = '42501';
  end if;
  insert into public.daymark_settings (user_id, timezone) values (v_user_id, p_zone)
  on conflict (user_id) do update set timezone = coalesce(daymark_settings.timezone, excluded.timezone);
  insert into public.daymark_hours as h (user_id, calendar_id, weekday, slots)
  select v_user_id, p_calendar_id, key::int, app.merged_hours(value) from jsonb_each(p_days)
  on conflict (user_id, calendar_id, weekday) do update set slots = excluded.slots;
end $$;

select app.offer('public.save_booking_hours(jsonb,text,uuid)', 'authenticated');

create or replace function app.keep_one_default_calendar() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.is_default then
    update public.user_calendars set is_default = false where user_id = new.user_id and id <> new.id and is_default;
  end if;
  return new;
end $$;

create or replace function public.bookable_colleagues(p_workspace_id uuid) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct m.user_id), '{}') from public.workspace_members m join public.daymark_hours h on h.user_id = m.user_id
  where m.workspace_id = p_workspace_id and m.role <> 'guest' and p_workspace_id = any (app.my_workspaces())
$$;

select app.offer('public.bookable_colleagues(uuid)', 'authenticated');

create or replace function public.booking_state(
  p_hosts uuid[], p_meeting_type_id uuid, p_from timestamptz, p_until timestamptz, p_without uuid default null
) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_object_agg(u.id, jsonb_build_object(
    'version', s.version,
    'zone', coalesce(s.timezone, 'UTC'),
    'step', s.step_minutes,
    'hours', (
      select jsonb_object_agg(weekday, slots) from public.daymark_hours
      where user_id = u.id and calendar_id is not distinct from (
        select calendar_id from public.daymark_hours h where h.user_id = u.id and h.calendar_id = t.calendar_id limit 1)),
    'away', (
      select coalesce(jsonb_agg(jsonb_build_array(start_date, end_date)), '[]') from public.daymark_out_of_office
      where user_id = u.id and end_date >= (p_from - interval '1 day')::date and start_date <= (p_until + interval '1 day')::date),
    'bookings', (
      select coalesce(jsonb_agg(jsonb_build_array(
        extract(epoch from starts_at) * 1000, extract(epoch from ends_at) * 1000, buffer_before_minutes, buffer_after_minutes, meeting_type_id)), '[]')
      from public.bookings
      -- A week around, since limits count whole weeks.
      where host_ids @> array[u.id] and status in ('pending', 'confirmed') and id is distinct from p_without
        and starts_at between p_from - interval '8 days' and p_until + interval '8 days'),
    'busy', (
      select coalesce(jsonb_agg(jsonb_build_array(extract(epoch from b.starts_at) * 1000, extract(epoch from b.ends_at) * 1000)), '[]')
      from public.daymark_busy_times b join public.daymark_connections c on c.id = b.connection_id
      where b.user_id = u.id and c.sync_enabled and b.ends_at > p_from and b.starts_at < p_until),
    'meetings', (
      select coalesce(jsonb_agg(jsonb_build_object('starts_at', m.starts_at, 'ends_at', m.ends_at, 'timezone', m.timezone,
        'recurrence_type', m.recurrence_type, 'recurrence_end_date', m.recurrence_end_date)), '[]')
      from public.workspace_meetings m join public.workspace_members w on w.workspace_id = m.workspace_id and w.user_id = u.id
      where m.people @> array[u.id] and m.starts_at < p_until
        and (m.recurrence_type = 'none' and m.ends_at > p_from
          or m.recurrence_type <> 'none' and coalesce(m.recurrence_end_date >= (p_from - interval '2 days')::date, true))),
    'rules', (
      select coalesce(jsonb_agg(jsonb_build_object('type', workflow_type, 'config', config, 'meeting_type_id', meeting_type_id)), '[]')
      from public.daymark_booking_workflows
      where user_id = u.id and is_enabled and workflow_type in ('buffer_time', 'booking_limit')
        and (meeting_type_id is null or meeting_type_id = p_meeting_type_id))
  )), '{}')
  from unnest(p_hosts) u (id) join public.daymark_settings s on s.user_id = u.id
    left join public.meeting_types t on t.id = p_meeting_type_id
  where exists (select from public.daymark_hours where user_id = u.id)
$$;

select app.offer('public.booking_state(uuid[],uuid,timestamp with time zone,timestamp with time zone,uuid)', 'service_role');

create or replace function public.note_busy_times(p_connection_id uuid, p_times jsonb, p_error text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_user_id uuid;
  v_times constant jsonb := (select coalesce(jsonb_agg(t order by t), '[]') from jsonb_array_elements(p_times) t);
begin
  update public.daymark_connections set error = left(p_error, 500), read_at = case when p_error is null then now() else read_at end
  where id = p_connection_id returning user_id into v_user_id;
  -- Without an answer, what is known holds.
  if v_user_id is null or p_error is not null then return; end if;
  -- What hasn't changed makes nobody's booking begin anew.
  if v_times = (
    select coalesce(jsonb_agg(t order by t), '[]') from (
      select jsonb_build_array((extract(epoch from starts_at) * 1000)::bigint, (extract(epoch from ends_at) * 1000)::bigint) as t
      from public.daymark_busy_times where connection_id = p_connection_id) b) then return; end if;
  delete from public.daymark_busy_times where connection_id = p_connection_id;
  insert into public.daymark_busy_times (connection_id, user_id, starts_at, ends_at)
  select p_connection_id, v_user_id, to_timestamp((t ->> 0)::numeric / 1000), to_timestamp((t ->> 1)::numeric / 1000)
  from jsonb_array_elements(v_times) t where (t ->> 1)::numeric > (t ->> 0)::numeric;
  perform app.daymark_touch(array[v_user_id]);
end $$;

select app.offer('public.note_busy_times(uuid,jsonb,text)', 'service_role');

create or replace function app.plan_busy_times() returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('daymark-busy', '{}', date_bin('15 minutes', now(), 'epoch') + interval '15 minutes',
    'busy ' || date_bin('15 minutes', now(), 'epoch'))
$$;

create or replace function app.forget_connection() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.connected_accounts where id = old.account_id;
  return null;
end $$;

create or replace function app.people_of_meeting() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform now() at time zone new.timezone;
  new.people := array(select distinct id from unnest(app.people_named(new.workspace_id, coalesce(new.description, '')) || new.created_by) id where id is not null);
  -- Another hour is told of anew.
  if tg_op = 'UPDATE' and (new.starts_at, new.reminder_minutes) is distinct from (old.starts_at, old.reminder_minutes) then new.reminded_until := null; end if;
  return new;
exception when invalid_parameter_value then
  raise exception 'This time zone isn’t known.' using errcode = '23514';
end $$;

create or replace function app.meeting_changed() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.daymark_touch(case when tg_op <> 'INSERT' then old.people else '{}' end || case when tg_op <> 'DELETE' then new.people else '{}' end);
  if tg_op <> 'DELETE' then
    if new.reminder_minutes is not null and new.reminded_until is null then perform app.wake_work('meeting-reminders'); end if;
    if tg_op = 'INSERT' then perform app.happened(new, 'planned', new.people);
    elsif (new.starts_at, new.recurrence_type) is distinct from (old.starts_at, old.recurrence_type) then perform app.happened(new, 'moved', new.people); end if;
  end if;
  return null;
end $$;

create or replace function public.meetings_to_remind() returns setof public.workspace_meetings language sql stable security definer set search_path = '' as $$
  select * from public.workspace_meetings
  where reminder_minutes is not null and (recurrence_type = 'none' and starts_at > now() and reminded_until is null
    or recurrence_type <> 'none' and coalesce(recurrence_end_date >= now()::date - 1, true))
  order by starts_at limit 5000
$$;

select app.offer('public.meetings_to_remind()', 'service_role');

create or replace function public.remind_of_meeting(p_id uuid, p_starts_at timestamptz, p_when text) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.workspace_meetings;
begin
  update public.workspace_meetings set reminded_until = p_starts_at where id = p_id and coalesce(reminded_until < p_starts_at, true) returning * into v;
  if found then perform app.notify(v, 'soon', v.people, jsonb_build_object('notice', v.title, 'message', p_when, 'place', 'schedule')); end if;
end $$;

select app.offer('public.remind_of_meeting(uuid,timestamp with time zone,text)', 'service_role');

create or replace function public.plan_reminders(p_at timestamptz) returns void language sql security definer set search_path = '' as $$
  select app.wake_work('meeting-reminders', p_at)
$$;

select app.offer('public.plan_reminders(timestamp with time zone)', 'service_role');

create or replace function app.booking_slug() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_slug constant text := coalesce(nullif(trim('-' from left(regexp_replace(lower(coalesce(nullif(trim(new.slug), ''), new.title)), '[^a-z0-9]+', '-', 'g'), 60)), ''), 'meeting');
  v_n int := 1;
begin
  if tg_op = 'UPDATE' and new.slug = old.slug and new.created_by = old.created_by then return new; end if;
  new.slug := v_slug;
  while exists (
    select from public.meeting_types
    where slug = new.slug and id <> new.id and (created_by = new.created_by or former_owners @> array[new.created_by])) loop
    v_n := v_n + 1;
    new.slug := v_slug || '-' || v_n;
  end loop;
  return new;
end $$;

create or replace function app.guard_meeting_type() returns trigger language plpgsql set search_path = '' as $$
begin
  -- Links of others would lead here.
  new.former_owners := case when tg_op = 'INSERT' then '{}' else old.former_owners end;
  if new.calendar_id is not null and not exists (select from public.user_calendars where id = new.calendar_id and user_id = new.created_by)
    and (tg_op = 'INSERT' or new.calendar_id is distinct from old.calendar_id) then
    raise exception 'This calendar belongs to somebody else.' using errcode = '42501';
  end if;
  if new.team_id is not null and not exists (select from public.daymark_teams where id = new.team_id and workspace_id = new.workspace_id) then
    raise exception 'This team belongs to another workspace.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.guard_host() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_workspace_id constant uuid := case tg_argv[0]
    when 'meeting_type_id' then (select workspace_id from public.meeting_types where id = (to_jsonb(new) ->> 'meeting_type_id')::uuid)
    else (select workspace_id from public.daymark_teams where id = (to_jsonb(new) ->> 'team_id')::uuid) end;
begin
  if tg_op = 'UPDATE' then
    if new.user_id <> old.user_id or to_jsonb(new) -> tg_argv[0] <> to_jsonb(old) -> tg_argv[0] then
      raise exception 'A host can’t become somebody else.' using errcode = '42501';
    end if;
    return new;
  end if;
  if not exists (select from public.workspace_members where workspace_id = v_workspace_id and user_id = new.user_id and role <> 'guest')
    or not exists (select from public.daymark_hours where user_id = new.user_id) then
    raise exception 'Only colleagues who have saved their hours can be booked.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.my_meeting_types() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.meeting_types
  where created_by = auth.uid() and workspace_id = any (app.my_workspaces('editor')) or workspace_id = any (app.my_workspaces('admin'))
$$;

create or replace function app.begin_meeting_type() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into public.meeting_type_questions (meeting_type_id, built_in, label, question_type, is_required)
  values (new.id, 'notes', 'Anything that helps us prepare', 'textarea', false);
  return null;
end $$;

create or replace function app.hosts_of(p_type public.meeting_types) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select case when p_type.scheduling_mode = 'individual' or hosts = '{}' then array[p_type.created_by] else hosts end
  from (
    -- Of those with the same priority, whoever has met the fewest guests lately.
    select coalesce(array_agg(user_id order by place, (
      select count(*) from public.bookings b
      where b.host_ids @> array[h.user_id] and b.meeting_type_id = p_type.id and b.status = 'confirmed' and b.starts_at > now() - interval '30 days'), user_id), '{}') as hosts
    from (
      select h.user_id, min(h.priority) as place
      from (
        select user_id, priority from public.team_meeting_members where meeting_type_id = p_type.id and is_active
        union all select user_id, priority from public.daymark_team_members where team_id = p_type.team_id and is_active
      ) h join public.workspace_members m on m.workspace_id = p_type.workspace_id and m.user_id = h.user_id and m.role <> 'guest'
      group by 1) h) h
$$;

create or replace function app.type_for_guests(t public.meeting_types) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('id', t.id, 'slug', t.slug, 'title', t.title, 'description', t.description, 'color', t.color,
    'duration_minutes', t.duration_minutes, 'available_durations', t.available_durations, 'location_type', t.location_type,
    'location_details', case when t.location_type = 'in_person' then t.location_details else '' end,
    'requires_confirmation', t.requires_confirmation, 'max_days_ahead', t.max_days_ahead,
    'max_attendees', case when t.is_group_booking then t.max_attendees else 10 end, 'allowed_timezones', t.allowed_timezones,
    'questions', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'built_in', built_in, 'label', label, 'question_type', question_type,
        'is_required', is_required, 'placeholder', placeholder, 'options', options) order by display_order, id), '[]')
      from public.meeting_type_questions where meeting_type_id = t.id))
$$;

create or replace function public.find_booking_page(p_name text, p_slug text default null) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'host_id', p.user_id, 'name', app.person_label(p.user_id), 'avatar_url', p.avatar_url,
    'branding', (select to_jsonb(b) - '{id,user_id,document_font,document_company_name,created_at,updated_at}'::text[]
      from public.booking_page_branding b where b.user_id = p.user_id),
    'types', (
      select coalesce(jsonb_agg(app.type_for_guests(t) order by t.duration_minutes, t.title, t.id), '[]') from public.meeting_types t
      where (t.created_by = p.user_id or t.former_owners @> array[p.user_id] and p_slug is not null) and t.is_active and (p_slug is null or t.slug = p_slug)
        and exists (select from public.daymark_hours where user_id = any (app.hosts_of(t)))))
  from app.booking_names n join public.profiles p on p.user_id = n.user_id where n.name = lower(p_name)
$$;

select app.offer('public.find_booking_page(text,text)', 'service_role');

create or replace function public.meeting_type_to_book(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(t) || jsonb_build_object('hosts', app.hosts_of(t), 'for_guests', app.type_for_guests(t))
  from public.meeting_types t where t.id = p_id
$$;

select app.offer('public.meeting_type_to_book(uuid)', 'service_role');

create or replace function app.recordings_shared_with_me() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(recording_id), '{}') from public.gatheron_shared_recordings
  where shared_with_email = app.my_email() and is_active and coalesce(expires_at > now(), true)
$$;

create or replace function app.my_recordings() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.gatheron_recordings
  where deleted_at is null and (created_by = auth.uid() and workspace_id = any (app.my_workspaces()) or not is_private and workspace_id = any (app.my_workspaces('admin')))
$$;

create or replace function app.guard_recording() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    -- Whoever names a colleague's file would open it.
    if new.file_url not like auth.uid() || '/%' or new.file_url ~ '(^|/)\.\.(/|$)' then
      raise exception 'A recording is made of a file that you have stored yourself.' using errcode = '42501';
    end if;
    new.status := 'uploaded';
    new.deleted_at := null;
    new.problem := null;
  else
    if (new.file_url, new.file_size, new.status, new.deleted_at, new.problem) is distinct from (old.file_url, old.file_size, old.status, old.deleted_at, old.problem) then
      raise exception 'This is changed by its own commands.' using errcode = '42501';
    end if;
    if new.is_private <> old.is_private and old.created_by is distinct from auth.uid() then
      raise exception 'Only whoever recorded this says who hears it.' using errcode = '42501';
    end if;
  end if;
  if new.folder_id is not null and not exists (select from public.gatheron_folders where id = new.folder_id and workspace_id = new.workspace_id)
    or new.meeting_id is not null and not exists (select from public.workspace_meetings where id = new.meeting_id and workspace_id = new.workspace_id) then
    raise exception 'This belongs to another workspace.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.tell_of_recording() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.happened(new, 'recorded');
  return null;
end $$;

create or replace function app.may_use_recorded_files(p_paths text[], p_write boolean) returns boolean language sql stable security definer set search_path = '' as $$
  select coalesce(bool_and(split_part(path, '/', 3) = auth.uid()::text and not (p_write and exists (
      select from public.gatheron_recordings where file_url = substr(path, length(split_part(path, '/', 1)) + 11)))
    or not p_write and exists (
      select from public.gatheron_recordings r
      where r.workspace_id = app.as_id(split_part(path, '/', 1)) and r.file_url = substr(path, length(split_part(path, '/', 1)) + 11)
        and r.deleted_at is null and (not r.is_private or r.created_by = auth.uid() or r.id = any (app.recordings_shared_with_me())))), false)
  from unnest(p_paths) path
$$;

create or replace function public.delete_recordings(p_ids uuid[]) returns int language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  update public.gatheron_recordings set deleted_at = now() where id = any (p_ids) and id = any (app.my_recordings());
  get diagnostics v_count = row_count;
  return v_count;
end $$;

select app.offer('public.delete_recordings(uuid[])', 'authenticated');

create or replace function public.restore_recordings(p_ids uuid[]) returns int language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  update public.gatheron_recordings set deleted_at = null
  where id = any (p_ids) and deleted_at is not null
    and (created_by = auth.uid() and workspace_id = any (app.my_workspaces()) or not is_private and workspace_id = any (app.my_workspaces('admin')));
  get diagnostics v_count = row_count;
  return v_count;
end $$;

select app.offer('public.restore_recordings(uuid[])', 'authenticated');

create or replace function public.gatheron_care() returns void language sql security definer set search_path = '' as $$
  -- What was tried for the last time says so, instead of being at it for ever.
  select public.settle_recording(id, 'failed', 'It was tried several times. Please try again later.') from public.gatheron_recordings r
  where status in ('processing', 'transcribing') and not exists (
    select from public.due_work where kind = 'gatheron-transcribe' and status in ('waiting', 'running') and payload ->> 'recording_id' = r.id::text);
  delete from public.gatheron_recordings where id in (
    select id from public.gatheron_recordings where deleted_at < now() - interval '1 day' order by deleted_at limit 50)
$$;

select app.offer('public.gatheron_care()', 'service_role');

create or replace function app.plan_gatheron_care() returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('gatheron-care', '{}', date_trunc('hour', now()) + interval '1 hour 5 minutes', 'care ' || date_trunc('hour', now()))
$$;

create or replace function app.remove_recorded_files() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('gatheron-remove-files', jsonb_build_object('paths', array_agg(workspace_id || '/gatheron/' || file_url)))
  from gone having count(*) > 0;
  return null;
end $$;

create or replace function app.guard_recording_share() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and (new.recording_id, new.shared_with_email, new.is_public) is distinct from (old.recording_id, old.shared_with_email, old.is_public) then
    raise exception 'Share it anew instead.' using errcode = '42501';
  end if;
  if new.shared_with_email is not null and not exists (
    select from public.gatheron_recordings r join public.workspace_members m on m.workspace_id = r.workspace_id join auth.users u on u.id = m.user_id
    where r.id = new.recording_id and lower(u.email) = new.shared_with_email) then
    raise exception 'Nobody in this workspace has this address. Make a link for people outside.' using errcode = '23514';
  end if;
  return new;
end $$;

create or replace function app.guard_action_item() returns trigger language plpgsql set search_path = '' as $$
begin
  new.updated_at := now();
  if new.status is distinct from old.status and new.completed_at is not distinct from old.completed_at then
    new.completed_at := case new.status when 'done' then now() end;
  end if;
  new.is_touched := true;
  return new;
end $$;

create or replace function public.gatheron_stats(p_workspace_id uuid, p_week_start timestamptz) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object('meetingsThisWeek', count(*) filter (where created_at >= p_week_start), 'seconds', coalesce(sum(duration_seconds), 0), 'totalRecordings', count(*),
    'actionItemsPending', (
      select count(*) from public.gatheron_action_items i join public.gatheron_recordings r on r.id = i.recording_id
      where r.workspace_id = p_workspace_id and not r.is_archived and i.status in ('pending', 'in_progress')))
  from public.gatheron_recordings where workspace_id = p_workspace_id and not is_archived
$$;

select app.offer('public.gatheron_stats(uuid,timestamp with time zone)', 'authenticated');

create or replace function public.begin_transcript(p_recording_id uuid, p_user_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.gatheron_recordings set status = 'processing', problem = null where id = p_recording_id and status not in ('processing', 'transcribing', 'analyzing');
  if not found then return; end if;
  delete from app.gatheron_drafts where recording_id = p_recording_id;
  perform public.schedule_work('gatheron-transcribe', jsonb_build_object('recording_id', p_recording_id, 'user_id', p_user_id, 'lane', p_recording_id));
end $$;

select app.offer('public.begin_transcript(uuid,uuid)', 'service_role');

create or replace function public.note_spoken(p_recording_id uuid, p_segments jsonb, p_until numeric, p_duration numeric) returns void
language plpgsql security definer set search_path = '' as $$
begin
  insert into app.gatheron_drafts (recording_id, until, segments) values (p_recording_id, p_until, p_segments) on conflict (recording_id, until) do nothing;
  update public.gatheron_recordings set status = 'transcribing', duration_seconds = coalesce(round(p_duration)::int, duration_seconds) where id = p_recording_id;
end $$;

select app.offer('public.note_spoken(uuid,jsonb,numeric,numeric)', 'service_role');

create or replace function public.spoken_until(p_recording_id uuid) returns numeric language sql stable security definer set search_path = '' as $$
  select coalesce(max(until), 0) from app.gatheron_drafts where recording_id = p_recording_id
$$;

select app.offer('public.spoken_until(uuid)', 'service_role');

create or replace function public.end_transcript(p_recording_id uuid, p_language text) returns uuid language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  insert into public.gatheron_transcripts as t (recording_id, language, is_whole) values (p_recording_id, p_language, true)
  on conflict (recording_id) do update set language = excluded.language, is_whole = true, updated_at = now() returning id into v_id;
  delete from public.gatheron_segments where transcript_id = v_id;
  insert into public.gatheron_segments (transcript_id, position, speaker, start_time, end_time, text, confidence)
  select v_id, row_number() over (order by (s ->> 'start')::numeric, d.until, n) - 1, coalesce(s ->> 'speaker', ''), (s ->> 'start')::numeric, (s ->> 'end')::numeric, s ->> 'text', (s ->> 'confidence')::real
  from app.gatheron_drafts d cross join jsonb_array_elements(d.segments) with ordinality e (s, n)
  where d.recording_id = p_recording_id and trim(s ->> 'text') <> '';
  update public.gatheron_transcripts set speakers = array(select speaker from public.gatheron_segments where transcript_id = v_id and speaker <> '' group by 1 order by min(position)) where id = v_id;
  -- By their places in the former text.
  delete from public.gatheron_sentiment where transcript_id = v_id;
  delete from public.gatheron_topics where transcript_id = v_id;
  delete from app.gatheron_drafts where recording_id = p_recording_id;
  return v_id;
end $$;

select app.offer('public.end_transcript(uuid,text)', 'service_role');

create or replace function public.note_action_items(p_recording_id uuid, p_items jsonb) returns void language plpgsql security definer set search_path = '' as $$
begin
  delete from public.gatheron_action_items where recording_id = p_recording_id and source = 'ai' and not is_touched;
  insert into public.gatheron_action_items (recording_id, text, priority, assignee_name, due_date, source)
  select p_recording_id, left(i ->> 'text', 2000), coalesce(i ->> 'priority', 'medium'), left(i ->> 'assignee', 200), (i ->> 'due')::date, 'ai'
  from jsonb_array_elements(p_items) i
  where trim(i ->> 'text') <> '' and not exists (
    select from public.gatheron_action_items where recording_id = p_recording_id and app.name_key(text) = app.name_key(left(i ->> 'text', 2000)));
end $$;

select app.offer('public.note_action_items(uuid,jsonb)', 'service_role');

create or replace function public.settle_recording(p_id uuid, p_status text, p_problem text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.gatheron_recordings;
begin
  update public.gatheron_recordings set status = p_status, problem = left(p_problem, 500) where id = p_id and status <> p_status returning * into v;
  if found and p_status in ('ready', 'failed') then
    perform app.notify(v, p_status, array[v.created_by], jsonb_build_object('notice',
      case p_status when 'ready' then 'A recording is written down' else 'A recording could not be written down' end,
      'severity', case p_status when 'ready' then 'info' else 'warning' end));
  end if;
end $$;

select app.offer('public.settle_recording(uuid,text,text)', 'service_role');

create or replace function public.note_analysis(p_transcript_id uuid, p_sentiment jsonb, p_topics jsonb) returns void language plpgsql security definer set search_path = '' as $$
begin
  delete from public.gatheron_sentiment where transcript_id = p_transcript_id;
  delete from public.gatheron_topics where transcript_id = p_transcript_id;
  insert into public.gatheron_sentiment (transcript_id, segment_index, sentiment)
  select distinct on (1, 2) p_transcript_id, s.position, m ->> 'sentiment' from jsonb_array_elements(p_sentiment) m
    join public.gatheron_segments s on s.transcript_id = p_transcript_id and s.position = (m ->> 'index')::int;
  insert into public.gatheron_topics (transcript_id, topic, start_time, end_time)
  select p_transcript_id, left(t ->> 'topic', 200), coalesce((t ->> 'start')::numeric, 0), (t ->> 'end')::numeric from jsonb_array_elements(p_topics) t where trim(t ->> 'topic') <> '';
end $$;

select app.offer('public.note_analysis(uuid,jsonb,jsonb)', 'service_role');

create or replace function app.heard_transcripts(p_workspace_id uuid, p_most int default null) returns table (id uuid, recording_id uuid, title text, recorded_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select t.id, r.id, r.title, r.recorded_at from public.gatheron_recordings r join public.gatheron_transcripts t on t.recording_id = r.id
  where r.workspace_id = any (app.my_workspaces()) and (p_workspace_id is null or r.workspace_id = p_workspace_id) and r.deleted_at is null
    and (not r.is_private or r.created_by = auth.uid() or r.id = any (app.recordings_shared_with_me()))
  order by r.recorded_at desc, r.id limit p_most
$$;

create or replace function public.gatheron_search_transcripts(search_query text, result_limit int default 20, result_offset int default 0, only_workspace uuid default null)
returns table (recording_id uuid, recording_title text, recorded_at timestamptz, speaker text, start_time numeric, text text)
language plpgsql stable security definer set search_path = '' set gin_fuzzy_search_limit = 5000 set enable_seqscan = off set work_mem = '32MB' as $$
declare
  v_limit constant int := greatest(least(result_limit, 100), 0);
  v_query constant tsquery := (
    select to_tsquery('simple', string_agg(quote_literal(word) || case when length(word) > 2 then ':*' else '' end, ' & '))
    from (select unnest(tsvector_to_array(to_tsvector('simple', left(search_query, 1000)))) as word) w);
  v_count int;
begin
  if v_query is null then return; end if;
  return query
    select t.recording_id, t.title, t.recorded_at, s.speaker, s.start_time, s.text
    from app.heard_transcripts(only_workspace, 30) t join public.gatheron_segments s on s.transcript_id = t.id
    where s.words @@ v_query order by t.recorded_at desc, t.recording_id, s.start_time limit v_limit offset result_offset;
  get diagnostics v_count = row_count;
  if v_count = v_limit then return; end if;
  return query
    select t.recording_id, t.title, t.recorded_at, s.speaker, s.start_time, s.text
    from (select * from public.gatheron_segments g where g.words @@ v_query limit 5000) s join app.heard_transcripts(only_workspace) t on t.id = s.transcript_id
    order by t.recorded_at desc, t.recording_id, s.start_time limit v_limit - v_count offset result_offset + v_count;
end $$;

select app.offer('public.gatheron_search_transcripts(text,int,int,uuid)', 'authenticated');

create or replace function public.gatheron_insights(p_workspace_id uuid, p_days int) returns jsonb language sql stable set search_path = '' as $$
  with heard as materialized (
    select t.id, r.id as recording_id, r.recorded_at, r.duration_seconds from public.gatheron_transcripts t join public.gatheron_recordings r on r.id = t.recording_id
    where r.workspace_id = p_workspace_id and not r.is_archived and r.recorded_at > now() - make_interval(days => p_days))
  select jsonb_build_object(
    'recordings', (select count(*) from heard), 'seconds', (select coalesce(sum(duration_seconds), 0) from heard),
    'sentiment', (select coalesce(jsonb_object_agg(sentiment, n), '{}') from (select sentiment, count(*) as n from public.gatheron_sentiment where transcript_id in (select id from heard) group by 1) s),
    'topics', (select coalesce(jsonb_agg(jsonb_build_object('name', name, 'count', n) order by n desc, name), '[]') from (
      select min(topic) as name, count(distinct transcript_id) as n from public.gatheron_topics where transcript_id in (select id from heard) group by lower(topic) order by 2 desc, 1 limit 15) t),
    'speakers', (select coalesce(jsonb_agg(jsonb_build_object('name', speaker, 'seconds', seconds) order by seconds desc), '[]') from (
      select speaker, round(sum(end_time - start_time)) as seconds from public.gatheron_segments where speaker <> '' and transcript_id in (select id from heard) group by 1 order by 2 desc limit 15) s),
    'weeks', (select coalesce(jsonb_agg(jsonb_build_object('week', week, 'hours', hours) order by week), '[]') from (
      select date_trunc('week', recorded_at)::date as week, round(sum(coalesce(duration_seconds, 0)) / 3600.0, 1) as hours from heard group by 1) w))
$$;

select app.offer('public.gatheron_insights(uuid,int)', 'authenticated');

create or replace function public.shared_recording(p_link_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', r.title, 'recorded_at', r.recorded_at, 'duration_seconds', r.duration_seconds, 'mime_type', r.mime_type,
    'path', r.workspace_id || '/gatheron/' || r.file_url,
    'segments', case l.permission_level when 'view' then (
      select coalesce(jsonb_agg(jsonb_build_object('speaker', s.speaker, 'start_time', s.start_time, 'text', s.text) order by s.position), '[]')
      from public.gatheron_segments s join public.gatheron_transcripts t on t.id = s.transcript_id where t.recording_id = r.id) else '[]' end)
  from public.gatheron_shared_recordings l join public.gatheron_recordings r on r.id = l.recording_id
  where l.id = p_link_id and l.is_public and r.deleted_at is null
$$;

select app.offer('public.shared_recording(uuid)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger keep_booking_name before insert or update of username on public.profiles for each row execute function app.keep_booking_name();
create trigger count_change before update on public.daymark_settings for each row
  when (new.timezone is distinct from old.timezone or new.step_minutes is distinct from old.step_minutes) execute function app.daymark_count_setting();
create trigger counted after insert or update or delete on public.daymark_hours for each row execute function app.daymark_changed();
create trigger counted after insert or update or delete on public.daymark_out_of_office for each row execute function app.daymark_changed();
create trigger counted after insert or update or delete on public.daymark_booking_workflows for each row execute function app.daymark_changed();
create trigger counted after update or delete on public.daymark_connections for each row execute function app.daymark_changed();
create trigger forget_account after delete on public.daymark_connections for each row execute function app.forget_connection();
create trigger one_default before insert or update of is_default on public.user_calendars for each row execute function app.keep_one_default_calendar();
create trigger guard before insert or update on public.meeting_types for each row
  when (current_user in ('anon', 'authenticated')) execute function app.guard_meeting_type();
create trigger own_slug before insert or update of slug, created_by on public.meeting_types for each row execute function app.booking_slug();
create trigger begin_type after insert on public.meeting_types for each row execute function app.begin_meeting_type();
create trigger guard before insert or update on public.team_meeting_members for each row execute function app.guard_host('meeting_type_id');
create trigger guard before insert or update on public.daymark_team_members for each row execute function app.guard_host('team_id');
create trigger counted after insert or update on public.bookings for each row execute function app.booking_changed();
create trigger take_secret before insert or update on public.daymark_booking_workflows for each row execute function app.take_workflow_secret();
create trigger hand_on_bookings after delete or update of role on public.workspace_members for each row execute function app.host_leaves();
create trigger see_off_host before delete on auth.users for each row execute function app.see_off_host();
create trigger of_people before insert or update of description, created_by, timezone, starts_at, reminder_minutes on public.workspace_meetings
  for each row execute function app.people_of_meeting();
create trigger counted after insert or delete or update of starts_at, ends_at, timezone, recurrence_type, recurrence_end_date, reminder_minutes, description on public.workspace_meetings
  for each row execute function app.meeting_changed();
select app.touches('public.meeting_types'), app.touches('public.bookings'), app.touches('public.workspace_meetings');

create trigger guard before insert or update on public.gatheron_recordings for each row
  when (current_user in ('anon', 'authenticated')) execute function app.guard_recording();
create trigger told after insert on public.gatheron_recordings for each row execute function app.tell_of_recording();
create trigger remove_files after delete on public.gatheron_recordings referencing old table as gone
  for each statement execute function app.remove_recorded_files();
create trigger guard before insert or update on public.gatheron_shared_recordings for each row execute function app.guard_recording_share();
create trigger guard before update on public.gatheron_action_items for each row
  when (current_user in ('anon', 'authenticated')) execute function app.guard_action_item();

-- Whose hours they are.
select app.protect_personal('public.daymark_settings'), app.protect_personal('public.user_calendars'), -- An absence holds wherever its person still works.
  app.protect_by('public.daymark_out_of_office', 'user_id = (select auth.uid())', 'user_id = (select auth.uid())'),
  app.protect_personal('public.daymark_notification_preferences'), app.protect_personal('public.daymark_booking_workflows'),
  app.protect_personal('public.daymark_connections'), app.protect_personal('public.daymark_hours'), app.protect_personal('public.daymark_busy_times');
revoke insert, update, delete on public.daymark_hours, public.daymark_busy_times from authenticated;
revoke insert, update on public.daymark_connections from authenticated;
grant update (sync_enabled) on public.daymark_connections to authenticated;
select app.open_webhooks('daymark', 'public.daymark_booking_workflows');

select app.protect_workspace('public.daymark_teams');
select app.protect_by('public.daymark_team_members', 'team_id in (select id from public.daymark_teams)',
  'team_id in (select id from public.daymark_teams where workspace_id = any ((select app.my_workspaces(''editor''))::uuid[]))');

select app.lock_table('public.meeting_types'), app.keep_in_workspace('public.meeting_types');
create policy read on public.meeting_types for select to authenticated using (workspace_id = any ((select app.my_workspaces())::uuid[]));
create policy add on public.meeting_types for insert to authenticated
  with check (created_by = (select auth.uid()) and workspace_id = any ((select app.my_workspaces('editor'))::uuid[]));
create policy change on public.meeting_types for update to authenticated using (id = any ((select app.my_meeting_types())::uuid[]));
create policy remove on public.meeting_types for delete to authenticated using (id = any ((select app.my_meeting_types())::uuid[]));
select app.protect_by('public.meeting_type_questions', 'meeting_type_id in (select id from public.meeting_types)', 'meeting_type_id = any ((select app.my_meeting_types())::uuid[])'),
  app.protect_by('public.team_meeting_members', 'meeting_type_id in (select id from public.meeting_types)', 'meeting_type_id = any ((select app.my_meeting_types())::uuid[])');
-- Nobody has to be booked.
create policy leave on public.team_meeting_members for delete to authenticated using (user_id = (select auth.uid()));
create policy leave on public.daymark_team_members for delete to authenticated using (user_id = (select auth.uid()));

-- Only hosts see a booking, and only its own commands change it.
select app.lock_table('public.bookings'), app.keep_in_workspace('public.bookings');
create policy read on public.bookings for select to authenticated
  using (host_ids @> array[(select auth.uid())] and workspace_id = any ((select app.my_workspaces())::uuid[]));
revoke insert, update, delete on public.bookings from authenticated;
select app.open_outside('public.bookings', 'daymark');
select app.keep_history('public.bookings', 'daymark', 'booking', 'title', 'bookings/{id}');

select app.protect_workspace('public.workspace_meetings');
select app.keep_history('public.workspace_meetings', 'daymark/meetings', 'meeting', 'title', 'schedule');

select app.protect_workspace('public.gatheron_folders'), app.protect_workspace('public.gatheron_tags');
select app.lock_table('public.gatheron_recordings'), app.keep_in_workspace('public.gatheron_recordings');
create policy read on public.gatheron_recordings for select to authenticated
  using (deleted_at is null and workspace_id = any ((select app.my_workspaces())::uuid[])
    and (not is_private or created_by = (select auth.uid()) or id = any ((select app.recordings_shared_with_me())::uuid[])));
create policy add on public.gatheron_recordings for insert to authenticated
  with check (created_by = (select auth.uid()) and workspace_id = any ((select app.my_workspaces('editor'))::uuid[]));
create policy change on public.gatheron_recordings for update to authenticated
  using (deleted_at is null and workspace_id = any ((select app.my_workspaces('editor'))::uuid[])
    and (not is_private or created_by = (select auth.uid()) or id = any ((select app.recordings_shared_with_me())::uuid[])));
revoke delete on public.gatheron_recordings from authenticated;

select app.protect_by(t, 'recording_id in (select id from public.gatheron_recordings)',
  'recording_id in (select id from public.gatheron_recordings where workspace_id = any ((select app.my_workspaces(''editor''))::uuid[]))')
from unnest('{public.gatheron_recording_tags,public.gatheron_action_items,public.gatheron_transcripts}'::regclass[]) t;
revoke insert, update, delete on public.gatheron_transcripts from authenticated;
select app.protect_by(t, 'transcript_id in (select id from public.gatheron_transcripts)',
  'transcript_id in (select t.id from public.gatheron_transcripts t join public.gatheron_recordings r on r.id = t.recording_id where r.workspace_id = any ((select app.my_workspaces(''editor''))::uuid[]))')
from unnest('{public.gatheron_segments,public.gatheron_sentiment,public.gatheron_topics,public.gatheron_highlights,public.gatheron_summaries}'::regclass[]) t;
revoke insert, update, delete on public.gatheron_segments, public.gatheron_sentiment, public.gatheron_topics from authenticated;
select app.protect_by('public.gatheron_shared_recordings', 'recording_id = any ((select app.my_recordings())::uuid[])', 'recording_id = any ((select app.my_recordings())::uuid[])');
select app.open_outside('public.gatheron_shared_recordings', 'gatheron', true);
select app.keep_history('public.gatheron_recordings', 'gatheron', 'recording', 'title', 'library/{id}');
select app.open_folder('gatheron', 'app.may_use_recorded_files', 'viewer', 'editor');

select app.announce('public.daymark_settings', 'public.user_calendars', 'public.daymark_hours', 'public.daymark_out_of_office', 'public.daymark_teams', 'public.daymark_team_members',
  'public.meeting_types', 'public.team_meeting_members', 'public.meeting_type_questions', 'public.bookings', 'public.daymark_notification_preferences',
  'public.daymark_booking_workflows', 'public.daymark_connections', 'public.workspace_meetings',
  'public.gatheron_folders', 'public.gatheron_tags', 'public.gatheron_recordings', 'public.gatheron_recording_tags', 'public.gatheron_shared_recordings',
  'public.gatheron_transcripts', 'public.gatheron_highlights', 'public.gatheron_summaries', 'public.gatheron_action_items');
select app.repeat_work('daymark-busy', 'app.plan_busy_times'), app.repeat_work('gatheron-care', 'app.plan_gatheron_care');
select app.plan_busy_times(), app.plan_gatheron_care();

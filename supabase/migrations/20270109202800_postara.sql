-- Mailboxes that people connected, their mail as it is kept here, and what is sent from them.

-- A mailbox that is reached by a password: its servers, and the passwords, which nobody reads.
alter table public.connected_accounts
  add column settings jsonb not null default '{}' check (jsonb_typeof(settings) = 'object'),
  add column passwords jsonb not null default '{}' check (jsonb_typeof(passwords) = 'object');
select app.hide_columns('public.connected_accounts', 'access_token', 'refresh_token', 'passwords');

create table public.postara_accounts (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  -- None once somebody let go of it: what is kept of its mail is then removed piece by piece.
  connection_id uuid references public.connected_accounts (id) on delete set null,
  provider text not null check (provider in ('google', 'microsoft', 'imap')),
  address text not null check (length(address) <= 320),
  display_name text check (length(display_name) <= 200),
  -- Somebody else set its owner's password: until it is connected anew, nobody reads it here.
  closed_at timestamptz,
  -- Since when its owner lets models read it.
  ai_since timestamptz,
  -- Of the first reading: how many mails there are, and how many of them are here.
  mails_there int not null default 0,
  mails_here int not null default 0,
  looked_at timestamptz,
  -- Why it could not be read the last time.
  error text,
  -- Which mails tell of themselves: enabled, mute_until, only_unread, muted_senders.
  alerts jsonb not null default '{}' check (jsonb_typeof(alerts) = 'object' and length(alerts::text) <= 20000),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create unique index on public.postara_accounts (user_id, lower(address)) where connection_id is not null;
create index on public.postara_accounts (connection_id);

create table public.postara_folders (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  path text not null,
  name text not null,
  role text check (role in ('inbox', 'sent', 'trash', 'archive', 'junk')),
  -- The numbers of its mails begin anew when this changes.
  validity text,
  -- All from the one on up to the other has been read: new mail comes above, older mail below.
  low_uid bigint,
  high_uid bigint,
  -- The last change of its marks that was seen, where the server counts them.
  mark_place text,
  unique (account_id, path)
);

create table public.postara_labels (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 100),
  color text check (color ~ '^#[0-9a-fA-F]{6}$'),
  -- The folder at the provider that shows as this label.
  folder_id uuid references public.postara_folders (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (id, account_id)
);
create unique index on public.postara_labels (account_id, lower(name));
create index on public.postara_labels (folder_id);

create table public.postara_threads (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  subject text not null default '',
  snippet text,
  -- The other side first; never the mailbox's own address.
  participant_emails text[] not null default '{}',
  sender_name text,
  -- Their names and addresses in small letters, to be searched.
  people_text text not null default '',
  message_count int not null default 0,
  last_message_at timestamptz,
  -- Where it stands in lists: one that was put off comes back on top.
  listed_at timestamptz not null default now(),
  woke_at timestamptz,
  -- The mail that came last. What people do to a thread is done to the mails that they saw.
  last_seq bigint not null default 0,
  is_read boolean not null default true,
  is_starred boolean not null default false,
  is_archived boolean not null default false,
  is_trashed boolean not null default false,
  is_junk boolean not null default false,
  has_sent boolean not null default false,
  has_received boolean not null default true,
  has_files boolean not null default false,
  size_bytes bigint not null default 0,
  is_snoozed boolean not null default false,
  snooze_until timestamptz,
  is_pinned boolean not null default false,
  is_muted boolean not null default false,
  -- When to remind of it, if no answer has come.
  remind_at timestamptz,
  remind_days int,
  labels text[] not null default '{}',
  category text,
  ai_priority text not null default 'normal' check (ai_priority in ('urgent', 'important', 'normal', 'low')),
  priority text check (priority in ('urgent', 'important', 'normal', 'low')),
  ai_summary text,
  -- It holds a letter with which somebody could sign in as its owner, so it is for nobody else.
  is_private boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, account_id)
);
create index postara_inbox on public.postara_threads (account_id, listed_at desc, id)
  where not (is_archived or is_trashed or is_junk or is_snoozed);
create index postara_listed on public.postara_threads (account_id, listed_at desc, id);
create index postara_starred on public.postara_threads (account_id, listed_at desc, id) where is_starred;
create index postara_sent on public.postara_threads (account_id, listed_at desc, id) where has_sent;
create index postara_trash on public.postara_threads (account_id, listed_at desc, id) where is_trashed;
create index postara_snoozed on public.postara_threads (account_id, snooze_until, id) where is_snoozed;
create index postara_unread on public.postara_threads (account_id, listed_at desc, id) where not is_read;
create index postara_labelled on public.postara_threads using gin (labels) where labels <> '{}';
create index on public.postara_threads (remind_at) where remind_at is not null;

create table public.postara_messages (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  thread_id uuid not null,
  seq bigserial,
  -- What its sender calls it: one mail may lie in several folders, and moves among them.
  mail_id text not null,
  mail_key uuid not null generated always as (md5(mail_id)::uuid) stored,
  answers text[] not null default '{}',
  subject text not null default '',
  from_email text not null default '',
  from_name text,
  "to" jsonb not null default '[]',
  cc jsonb not null default '[]',
  bcc jsonb not null default '[]',
  -- Who asks to be answered in the sender's place.
  reply_to jsonb not null default '[]',
  -- Everyone but the mailbox itself, its sender first.
  people text[] not null default '{}',
  sent_at timestamptz,
  created_at timestamptz not null default now(),
  snippet text,
  -- Of the newest mails, for searching; that of others is read when somebody opens them.
  body_text text,
  attachments jsonb not null default '[]',
  size_bytes bigint not null default 0,
  is_read boolean not null default true,
  is_starred boolean not null default false,
  is_sent boolean not null default false,
  is_automatic boolean not null default false,
  is_urgent boolean not null default false,
  -- It was passed on by a filter, and no other passes it on.
  is_forwarded boolean not null default false,
  is_private boolean not null default false,
  box text not null default 'archive' check (box in ('inbox', 'sent', 'trash', 'archive', 'junk')),
  -- Where it lay before somebody threw it away.
  box_before text,
  category text,
  -- Where its sender takes people off a list.
  leave_link text,
  -- Since when it lies in no folder.
  gone_at timestamptz,
  words tsvector,
  unique (account_id, mail_key),
  foreign key (thread_id, account_id) references public.postara_threads (id, account_id) on delete cascade
);
create index on public.postara_messages (thread_id, sent_at);
create index postara_newest on public.postara_messages (account_id, sent_at desc, id);
create index postara_words on public.postara_messages using gin (words);
create index on public.postara_messages (account_id, from_email, sent_at desc);
create index postara_files on public.postara_messages (account_id, sent_at desc) where attachments <> '[]';
create index on public.postara_messages (account_id, gone_at) where gone_at is not null;

-- Where a mail lies at its provider.
create table public.postara_places (
  folder_id uuid not null references public.postara_folders (id) on delete cascade,
  uid bigint not null,
  message_id uuid not null references public.postara_messages (id) on delete cascade,
  primary key (folder_id, uid)
);
create index on public.postara_places (message_id);

-- The names of all mails that a thread speaks of, also of those that never came: answers to one mail belong together.
create table public.postara_thread_keys (
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  key uuid not null,
  thread_id uuid not null references public.postara_threads (id) on delete cascade,
  primary key (account_id, key)
);
create index on public.postara_thread_keys (thread_id);

-- What somebody did here and the provider doesn't know yet. Until it does, this counts.
create table public.postara_changes (
  message_id uuid not null references public.postara_messages (id) on delete cascade,
  what text not null check (what in ('read', 'starred', 'box') or what like 'label %'),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  wanted text not null,
  tries int not null default 0,
  changed_at timestamptz not null default clock_timestamp(),
  primary key (message_id, what)
);
create index on public.postara_changes (account_id, changed_at);

create table public.postara_thread_labels (
  account_id uuid not null,
  thread_id uuid not null,
  label_id uuid not null,
  primary key (thread_id, label_id),
  foreign key (thread_id, account_id) references public.postara_threads (id, account_id) on delete cascade,
  foreign key (label_id, account_id) references public.postara_labels (id, account_id) on delete cascade
);
create index on public.postara_thread_labels (label_id);
create index on public.postara_thread_labels (account_id);

create table public.postara_snoozes (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null,
  thread_id uuid not null,
  wake_at timestamptz not null,
  status text not null default 'pending' check (status in ('pending', 'done', 'cancelled')),
  -- The mails that it took out of the inbox, and brings back.
  message_ids uuid[] not null default '{}',
  created_at timestamptz not null default now(),
  foreign key (thread_id, account_id) references public.postara_threads (id, account_id) on delete cascade
);
create index on public.postara_snoozes (wake_at) where status = 'pending';
create index on public.postara_snoozes (thread_id);

create table public.postara_saved_searches (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 100),
  query text not null check (length(query) <= 1000),
  filters jsonb not null default '{}' check (jsonb_typeof(filters) = 'object' and length(filters::text) <= 10000),
  color text check (length(color) <= 50),
  created_at timestamptz not null default now()
);
create index on public.postara_saved_searches (account_id, name);

create table public.postara_drafts (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  created_by uuid not null default auth.uid() references auth.users (id) on delete cascade,
  mode text not null default 'new' check (mode in ('new', 'reply', 'reply_all', 'forward')),
  subject text not null default '' check (length(subject) <= 1000),
  body_html text not null default '' check (length(body_html) <= 5000000),
  body_text text check (length(body_text) <= 2000000),
  to_recipients jsonb not null default '[]' check (jsonb_typeof(to_recipients) = 'array' and length(to_recipients::text) <= 200000),
  cc_recipients jsonb not null default '[]' check (jsonb_typeof(cc_recipients) = 'array' and length(cc_recipients::text) <= 200000),
  bcc_recipients jsonb not null default '[]' check (jsonb_typeof(bcc_recipients) = 'array' and length(bcc_recipients::text) <= 200000),
  attachments jsonb not null default '[]' check (jsonb_typeof(attachments) = 'array' and length(attachments::text) <= 50000),
  reply_to_thread_id uuid references public.postara_threads (id) on delete set null,
  reply_to_message_id uuid references public.postara_messages (id) on delete set null,
  signature_id uuid,
  scheduled_for timestamptz,
  alias_email text check (length(alias_email) <= 320),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.postara_drafts (account_id, updated_at desc);
create index on public.postara_drafts (created_by);
create index on public.postara_drafts (reply_to_thread_id);
create index on public.postara_drafts (reply_to_message_id);

-- Each letter that leaves, from the moment when somebody pressed "Send". It waits until "send_at", and whoever has its
-- status changed from "queued" to "sending" is the one who sends it.
create table public.postara_scheduled_sends (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  draft_id uuid,
  send_at timestamptz not null default now(),
  -- "uncertain": the mail server had it and said nothing. Only a person has it sent again.
  status text not null default 'queued' check (status in ('queued', 'sending', 'sent', 'failed', 'uncertain', 'cancelled')),
  idempotency_key text not null check (length(idempotency_key) between 1 and 200),
  -- Chosen for later, and not only held back for a moment.
  is_scheduled boolean not null default false,
  attempt_count int not null default 0,
  last_error text,
  -- When the mail server was about to get it in this attempt.
  handed_at timestamptz,
  sent_at timestamptz,
  cancelled_at timestamptz,
  message_id uuid references public.postara_messages (id) on delete set null,
  payload jsonb not null check (jsonb_typeof(payload) = 'object' and length(payload::text) <= 8000000),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (account_id, idempotency_key)
);
create index on public.postara_scheduled_sends (account_id, status, send_at);
create index on public.postara_scheduled_sends (created_by);
create index on public.postara_scheduled_sends (message_id);

create table public.postara_send_log (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  send_id uuid references public.postara_scheduled_sends (id) on delete cascade,
  status text not null,
  error_message text,
  metadata jsonb not null default '{}',
  created_at timestamptz not null default now()
);
create index on public.postara_send_log (account_id, status, created_at desc);
create index on public.postara_send_log (send_id);

create table public.postara_read_receipts (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  message_id uuid references public.postara_messages (id) on delete cascade,
  send_log_id uuid references public.postara_send_log (id) on delete set null,
  opened_at timestamptz not null default now(),
  recipient_email text,
  user_agent text
);
create index on public.postara_read_receipts (account_id, opened_at desc);
create index on public.postara_read_receipts (message_id);
create index on public.postara_read_receipts (send_log_id);

create table public.postara_signatures (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 100),
  content text not null default '' check (length(content) <= 100000),
  is_default boolean not null default false,
  created_at timestamptz not null default now()
);
create unique index on public.postara_signatures (account_id) where is_default;
create index on public.postara_signatures (account_id, name);

create table public.postara_templates (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 80),
  subject text not null default '' check (length(subject) <= 200),
  body text not null check (trim(body) <> '' and length(body) <= 20000),
  category text not null default 'snippet' check (category in ('snippet', 'template')),
  created_at timestamptz not null default now()
);
create unique index on public.postara_templates (account_id, lower(name));

create table public.postara_filters (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 100),
  is_active boolean not null default true,
  match_all boolean not null default true,
  priority int not null default 100,
  conditions jsonb not null default '[]' check (jsonb_typeof(conditions) = 'array' and length(conditions::text) <= 50000),
  actions jsonb not null default '[]' check (jsonb_typeof(actions) = 'array' and length(actions::text) <= 20000),
  last_run_at timestamptz,
  match_count int not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.postara_filters (account_id, priority, created_at);

create table public.postara_delegates (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  granter_user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  delegate_user_id uuid not null references auth.users (id) on delete cascade,
  invited_email text not null,
  permissions jsonb not null default '{}' check (jsonb_typeof(permissions) = 'object' and length(permissions::text) <= 1000),
  created_at timestamptz not null default now(),
  unique (account_id, delegate_user_id)
);
create index on public.postara_delegates (delegate_user_id);
create index on public.postara_delegates (granter_user_id);

create table public.postara_webhooks (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  label text not null check (trim(label) <> '' and length(label) <= 100),
  target_url text not null check (target_url ~* '^https://[^\s]+$' and length(target_url) <= 2000),
  signing_secret text not null check (length(signing_secret) between 16 and 200),
  event_types text[] not null default '{}',
  is_enabled boolean not null default true,
  failure_count int not null default 0,
  created_at timestamptz not null default now()
);
create index on public.postara_webhooks (account_id);
create index on public.postara_webhooks (user_id);

create table public.postara_deliveries (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  webhook_id uuid not null references public.postara_webhooks (id) on delete cascade,
  event_type text not null,
  status text not null default 'pending' check (status in ('pending', 'delivered', 'failed')),
  payload jsonb not null,
  http_status int,
  error_message text,
  latency_ms int,
  attempts int not null default 0,
  created_at timestamptz not null default now()
);
create index on public.postara_deliveries (webhook_id, created_at desc);
create index on public.postara_deliveries (account_id);

create table public.postara_sequences (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  description text check (length(description) <= 2000),
  -- {"from": "09:00", "until": "17:00", "zone": "Europe/Vienna", "days": [1, 2, 3, 4, 5]}
  send_window jsonb check (jsonb_typeof(send_window) = 'object' and length(send_window::text) <= 500),
  is_active boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, account_id)
);
create index on public.postara_sequences (account_id, updated_at desc);

create table public.postara_sequence_steps (
  id uuid primary key default gen_random_uuid(),
  sequence_id uuid not null,
  account_id uuid not null,
  step_order int not null,
  type text not null default 'email' check (type in ('email', 'follow_up', 'reminder', 'final')),
  subject text not null default '' check (length(subject) <= 200),
  body text not null default '' check (length(body) <= 20000),
  delay_days int not null default 0 check (delay_days between 0 and 365),
  sent int not null default 0,
  created_at timestamptz not null default now(),
  foreign key (sequence_id, account_id) references public.postara_sequences (id, account_id) on delete cascade
);
create index on public.postara_sequence_steps (sequence_id, step_order);
create index on public.postara_sequence_steps (account_id);

create table public.postara_sequence_enrollments (
  id uuid primary key default gen_random_uuid(),
  sequence_id uuid not null,
  account_id uuid not null,
  contact_email text not null check (contact_email = lower(contact_email) and length(contact_email) <= 320),
  contact_name text check (length(contact_name) <= 200),
  current_step int not null default 0,
  status text not null default 'pending' check (status in ('pending', 'running', 'completed', 'replied', 'bounced', 'stopped')),
  next_run_at timestamptz default now(),
  variables jsonb not null default '{}' check (jsonb_typeof(variables) = 'object' and length(variables::text) <= 20000),
  stopped_reason text check (length(stopped_reason) <= 500),
  -- The step at which it stands, how often that failed, and the letters that it sent.
  step_id uuid,
  tries int not null default 0,
  woken text,
  thread_id uuid references public.postara_threads (id) on delete set null,
  created_at timestamptz not null default now(),
  foreign key (sequence_id, account_id) references public.postara_sequences (id, account_id) on delete cascade
);
-- Whoever is entered twice would get everything twice.
create unique index on public.postara_sequence_enrollments (sequence_id, contact_email) where status in ('pending', 'running');
create index on public.postara_sequence_enrollments (account_id, contact_email);
create index on public.postara_sequence_enrollments (thread_id);

create table public.postara_blocklist (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  pattern text not null check (pattern = lower(trim(pattern)) and pattern <> '' and length(pattern) <= 320),
  pattern_type text not null default 'email' check (pattern_type in ('email', 'domain')),
  reason text check (length(reason) <= 200),
  created_at timestamptz not null default now(),
  unique (account_id, pattern)
);

create table public.postara_vacation_responder (
  account_id uuid primary key references public.postara_accounts (id) on delete cascade,
  is_enabled boolean not null default false,
  starts_at timestamptz,
  ends_at timestamptz,
  subject text check (length(subject) <= 200),
  body_html text not null check (trim(body_html) <> '' and length(body_html) <= 20000),
  only_contacts boolean not null default false,
  throttle_per_sender_hours int not null default 96 check (throttle_per_sender_hours between 0 and 8760),
  updated_at timestamptz not null default now(),
  check (ends_at >= starts_at)
);

-- Who was told of an absence, and when.
create table public.postara_vacation_replies (
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  email text not null,
  replied_at timestamptz not null default now(),
  primary key (account_id, email)
);

create table public.postara_scores (
  account_id uuid not null references public.postara_accounts (id) on delete cascade,
  day date not null,
  score int not null,
  primary key (account_id, day)
);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.postara_mine(p_right text default 'read') returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(a.id), '{}') from public.postara_accounts a
  where a.closed_at is null and a.connection_id is not null and (
    a.user_id = auth.uid()
    or p_right <> 'own' and exists (
      select from public.postara_delegates d
      join public.workspace_members own on own.user_id = a.user_id and own.role <> 'guest'
      join public.workspace_members theirs on theirs.workspace_id = own.workspace_id and theirs.user_id = d.delegate_user_id and theirs.role <> 'guest'
      where d.account_id = a.id and d.delegate_user_id = auth.uid() and (p_right = 'read' or d.permissions -> p_right = 'true')))
$$;

create or replace function app.postara_require(p_account_id uuid, p_right text) returns void language plpgsql stable set search_path = '' as $$
begin
  if p_account_id = any (app.postara_mine(p_right)) then return; end if;
  raise exception 'This mailbox isn''t open to you, or not for this.' using errcode = '42501';
end $$;

create or replace function app.postara_protect(p_right text, variadic p_tables regclass[]) returns void language plpgsql set search_path = '' as $$
declare
  v_table regclass;
  v_write constant text := format('account_id = any ((select app.postara_mine(%L))::uuid[])', p_right);
begin
  foreach v_table in array p_tables loop
    perform app.protect_by(v_table, case p_right when 'own' then v_write else 'account_id = any ((select app.postara_mine())::uuid[])' end, v_write);
    execute format('create trigger stay before update of account_id on %s for each row
      when (new.account_id is distinct from old.account_id) execute function app.postara_stay()', v_table);
  end loop;
end $$;

create or replace function app.postara_stay() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'This stays in its mailbox.' using errcode = '42501';
end $$;

create or replace function app.postara_protect_mail(p_table regclass, p_has_secrets boolean) returns void language plpgsql set search_path = '' as $$
begin
  execute format('alter table %s enable row level security', p_table);
  execute format('revoke all on %s from anon, authenticated', p_table);
  execute format('grant select on %s to authenticated', p_table);
  execute format('grant all on %s to service_role', p_table);
  execute format('create policy read on %s for select to authenticated using (account_id = any ((select app.postara_mine())::uuid[])%s)', p_table,
    case when p_has_secrets then ' and (not is_private or account_id = any ((select app.postara_mine(''own''))::uuid[]))' end);
end $$;

create or replace function app.postara_doubt_owner(p_about jsonb) returns jsonb language plpgsql set search_path = '' as $$
begin
  update public.postara_accounts set closed_at = now() where user_id = (p_about ->> 'user_id')::uuid and closed_at is null;
  return null;
end $$;

create or replace function public.postara_keep_account(p_connection_id uuid, p_display_name text default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v constant public.connected_accounts := (select c from public.connected_accounts c where id = p_connection_id);
  v_id uuid;
begin
  perform from auth.users where id = v.user_id for no key update;
  update public.postara_accounts set connection_id = v.id, closed_at = null, error = null, provider = v.provider,
    display_name = coalesce(p_display_name, display_name)
  where user_id = v.user_id and lower(address) = lower(v.address) and connection_id is not null returning id into v_id;
  if v_id is null then
    insert into public.postara_accounts (user_id, connection_id, provider, address, display_name)
    values (v.user_id, v.id, v.provider, v.address, coalesce(p_display_name, nullif(v.name, ''))) returning id into v_id;
  end if;
  perform app.postara_look_at(v_id, now());
  return v_id;
end $$;

select app.offer('public.postara_keep_account(uuid,text)', 'service_role');

create or replace function public.postara_disconnect(p_account_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  delete from public.connected_accounts where id in (
    select connection_id from public.postara_accounts where id = p_account_id and user_id = auth.uid());
  if not found then raise exception 'Only its owner can let go of a mailbox.' using errcode = '42501'; end if;
  perform app.wake_work('postara-remove');
end $$;

select app.offer('public.postara_disconnect(uuid)', 'authenticated');

create or replace function public.postara_remove() returns boolean language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  select id into v_id from public.postara_accounts where connection_id is null limit 1;
  if v_id is null then return false; end if;
  delete from public.postara_threads where id in (select id from public.postara_threads where account_id = v_id limit 2000);
  if not found then delete from public.postara_accounts where id = v_id; end if;
  return true;
end $$;

select app.offer('public.postara_remove()', 'service_role');

create or replace function app.postara_look_at(p_account_id uuid, p_at timestamptz) returns void language sql security definer set search_path = '' as $$
  select app.wake_work('postara-look', p_at, jsonb_build_object('account_id', p_account_id, 'lane', 'mailbox ' || p_account_id))
$$;

create or replace function app.postara_plan_look(p_account_id uuid) returns void language sql security definer set search_path = '' as $$
  select app.postara_look_at(id, now() + interval '5 minutes') from public.postara_accounts
  where id = p_account_id and connection_id is not null and closed_at is null
$$;

create or replace function public.postara_invite_delegate(p_account_id uuid, p_email text, p_permissions jsonb default '{}') returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_user_id uuid;
  v_id uuid;
begin
  perform app.postara_require(p_account_id, 'own');
  select p.user_id into v_user_id from public.profiles p where lower(p.email) = v_email and exists (
    select from public.workspace_members own join public.workspace_members theirs using (workspace_id)
    where own.user_id = auth.uid() and theirs.user_id = p.user_id and own.role <> 'guest' and theirs.role <> 'guest');
  if v_user_id = auth.uid() then
    raise exception 'You can''t delegate access to yourself.' using errcode = 'PT422';
  elsif v_user_id is null then
    raise exception 'No Orvane account found for %. They must sign up first.', v_email
      using errcode = 'PT422', hint = 'Only colleagues, who share a workspace with you, can look after your mail.';
  end if;
  insert into public.postara_delegates (account_id, granter_user_id, delegate_user_id, invited_email, permissions)
  values (p_account_id, auth.uid(), v_user_id, v_email, p_permissions)
  on conflict (account_id, delegate_user_id) do update set permissions = excluded.permissions returning id into v_id;
  return v_id;
end $$;

select app.offer('public.postara_invite_delegate(uuid,text,jsonb)', 'authenticated');

create or replace function app.postara_apply(p_account_id uuid, p_ids uuid[], p_action text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_what constant text := case when p_action in ('mark_read', 'mark_unread') then 'read' when p_action in ('star', 'unstar') then 'starred' else 'box' end;
begin
  with wanted as (
    select id, case p_action when 'mark_read' then true when 'mark_unread' then false else is_read end as is_read,
      case p_action when 'star' then true when 'unstar' then false else is_starred end as is_starred,
      case when p_action = 'archive' and box = 'inbox' then 'archive'
        when p_action = 'unarchive' and box = 'archive' then 'inbox'
        when p_action = 'trash' then 'trash'
        when p_action = 'untrash' and box = 'trash' then coalesce(nullif(box_before, 'trash'), case when is_sent then 'sent' else 'inbox' end)
        when p_action = 'junk' and box <> 'sent' then 'junk'
        when p_action = 'not_junk' and box = 'junk' then 'inbox'
        else box end as box
    from public.postara_messages where id = any (p_ids) and account_id = p_account_id
  ), changed as (
    update public.postara_messages m set is_read = w.is_read, is_starred = w.is_starred, box = w.box,
      box_before = case when w.box <> m.box then m.box else m.box_before end
    from wanted w where w.id = m.id and (w.is_read, w.is_starred, w.box) <> (m.is_read, m.is_starred, m.box)
    returning m.id, m.account_id, case v_what when 'read' then m.is_read::text when 'starred' then m.is_starred::text else m.box end as wanted
  )
  insert into public.postara_changes (message_id, what, account_id, wanted) select id, v_what, account_id, wanted from changed
  on conflict (message_id, what) do update set wanted = excluded.wanted, tries = 0, changed_at = clock_timestamp();
  if not found then return; end if;
  perform app.postara_sum_up(array(select distinct thread_id from public.postara_messages where id = any (p_ids)));
  perform app.postara_look_at(p_account_id, now());
end $$;

create or replace function app.postara_threads_for(p_account_id uuid, p_right text, p_ids uuid[]) returns uuid[]
language plpgsql set search_path = '' as $$
begin
  perform app.postara_require(p_account_id, p_right);
  perform from public.postara_accounts where id = p_account_id for no key update;
  return array(select id from public.postara_threads where account_id = p_account_id and id = any (p_ids)
    and (not is_private or p_account_id = any (app.postara_mine('own'))));
end $$;

create or replace function public.postara_act(p_account_id uuid, p_threads jsonb, p_action text, p_wake_at timestamptz default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_threads constant uuid[] := app.postara_threads_for(p_account_id, 'organize', array(select app.as_id(k) from jsonb_object_keys(p_threads) k));
  v_ids uuid[];
  v_back uuid[];
begin
  select coalesce(array_agg(m.id), '{}') into v_ids from public.postara_messages m join public.postara_threads t on t.id = m.thread_id
  where t.id = any (v_threads) and m.seq <= coalesce((p_threads ->> t.id::text)::bigint, t.last_seq) and case p_action
    when 'mark_unread' then m.seq = (select max(seq) from public.postara_messages where thread_id = t.id and not is_sent)
    when 'star' then m.seq = (select max(seq) from public.postara_messages where thread_id = t.id)
    -- Those that were taken out of the inbox; of one that never was there, the last.
    when 'unarchive' then m.box_before = 'inbox' or m.seq = (select max(seq) from public.postara_messages where thread_id = t.id and not is_sent)
    -- A letter that somebody sent stays among those that were sent.
    when 'trash' then not m.is_sent or not t.has_received
    when 'snooze' then m.box = 'inbox'
    else true end;
  if p_action in ('snooze', 'unsnooze', 'trash', 'unarchive') then
    with cancelled as (
      update public.postara_snoozes set status = 'cancelled' where thread_id = any (v_threads) and status = 'pending' returning message_ids
    ) select array_agg(id) into v_back from cancelled, unnest(message_ids) id;
    update public.postara_threads set is_snoozed = false, snooze_until = null where id = any (v_threads) and is_snoozed;
  end if;
  if p_action = 'snooze' then
    if p_wake_at is null or p_wake_at <= now() then raise exception 'Choose a time that is still to come.' using errcode = 'PT422'; end if;
    insert into public.postara_snoozes (account_id, thread_id, wake_at, message_ids)
    select p_account_id, t, p_wake_at, array(select id from public.postara_messages where thread_id = t and id = any (v_ids || v_back)) from unnest(v_threads) t;
    perform app.postara_apply(p_account_id, v_ids, 'archive');
    update public.postara_threads set is_snoozed = true, snooze_until = p_wake_at where id = any (v_threads);
    perform app.wake_work('postara-wake', p_wake_at);
  elsif p_action = 'unsnooze' then
    perform app.postara_apply(p_account_id, v_back, 'unarchive');
  elsif p_action in ('mark_read', 'mark_unread', 'star', 'unstar', 'archive', 'unarchive', 'trash', 'untrash', 'junk', 'not_junk') then
    perform app.postara_apply(p_account_id, v_ids, p_action);
  else
    raise exception 'Nothing here does "%".', p_action using errcode = 'PT422';
  end if;
end $$;

select app.offer('public.postara_act(uuid,jsonb,text,timestamp with time zone)', 'authenticated');

create or replace function public.postara_note(p_account_id uuid, p_threads uuid[], p_notes jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_threads constant uuid[] := app.postara_threads_for(p_account_id, 'organize', p_threads);
  v_days constant int := (p_notes ->> 'remind_days')::int;
begin
  if v_days not between 0 and 365 then raise exception 'Choose up to 365 days.' using errcode = 'PT422'; end if;
  update public.postara_threads set
    is_pinned = coalesce((p_notes ->> 'is_pinned')::boolean, is_pinned), is_muted = coalesce((p_notes ->> 'is_muted')::boolean, is_muted),
    priority = case when p_notes ? 'priority' then p_notes ->> 'priority' else priority end,
    remind_days = case when p_notes ? 'remind_days' then nullif(v_days, 0) else remind_days end,
    remind_at = case when p_notes ? 'remind_days' then case when v_days > 0 then now() + make_interval(days => v_days) end else remind_at end,
    updated_at = now()
  where id = any (v_threads);
end $$;

select app.offer('public.postara_note(uuid,uuid[],jsonb)', 'authenticated');

create or replace function public.postara_wake() returns void language plpgsql security definer set search_path = '' as $$
declare v public.postara_snoozes;
begin
  for v in select * from public.postara_snoozes where status = 'pending' and wake_at <= now() order by wake_at, id limit 500 loop
    perform from public.postara_accounts where id = v.account_id for no key update;
    update public.postara_snoozes set status = 'done' where id = v.id and status = 'pending';
    continue when not found;
    update public.postara_threads set is_snoozed = false, snooze_until = null, woke_at = now(), listed_at = now() where id = v.thread_id;
    perform app.postara_apply(v.account_id, v.message_ids, 'unarchive');
  end loop;
  perform app.wake_work('postara-wake', (select min(wake_at) from public.postara_snoozes where status = 'pending'));
end $$;

select app.offer('public.postara_wake()', 'service_role');

create or replace function public.postara_waiting_changes(p_account_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', c.message_id, 'what', c.what, 'wanted', c.wanted, 'changed_at', c.changed_at,
    'places', (select coalesce(jsonb_agg(jsonb_build_object('path', f.path, 'role', f.role, 'uid', p.uid)), '[]')
      from public.postara_places p join public.postara_folders f on f.id = p.folder_id where p.message_id = c.message_id)) order by c.changed_at), '[]')
  from (select * from public.postara_changes where account_id = p_account_id order by changed_at limit 1000) c
$$;

select app.offer('public.postara_waiting_changes(uuid)', 'service_role');

create or replace function public.postara_told(p_account_id uuid, p_changes jsonb, p_failed boolean default false) returns void
language plpgsql security definer set search_path = '' as $$
declare v_ids uuid[];
begin
  perform from public.postara_accounts where id = p_account_id for no key update;
  if p_failed then
    update public.postara_changes c set tries = tries + 1 from jsonb_to_recordset(p_changes) t (id uuid, what text)
    where c.message_id = t.id and c.what = t.what;
    with given_up as (delete from public.postara_changes where account_id = p_account_id and tries >= 20 returning message_id)
    select array_agg(message_id) into v_ids from given_up;
  else
    with told as (
      delete from public.postara_changes c using jsonb_to_recordset(p_changes) t (id uuid, what text, changed_at timestamptz)
      where c.message_id = t.id and c.what = t.what and c.changed_at = t.changed_at returning c.message_id
    ) select array_agg(message_id) into v_ids from told;
    delete from public.postara_places p using jsonb_to_recordset(p_changes) t (moved jsonb), jsonb_to_recordset(t.moved) o (path text, uid bigint), public.postara_folders f
    where t.moved is not null and f.account_id = p_account_id and f.path = o.path and p.folder_id = f.id and p.uid = o.uid;
    insert into public.postara_places (folder_id, uid, message_id)
    select f.id, (t.lies ->> 'uid')::bigint, t.id from jsonb_to_recordset(p_changes) t (id uuid, lies jsonb)
    join public.postara_folders f on f.account_id = p_account_id and f.path = t.lies ->> 'path'
    where t.lies ->> 'uid' is not null on conflict do nothing;
  end if;
  if v_ids is not null then
    perform app.postara_settle(v_ids);
    perform app.postara_sum_up(array(select distinct thread_id from public.postara_messages where id = any (v_ids)));
  end if;
end $$;

select app.offer('public.postara_told(uuid,jsonb,boolean)', 'service_role');

create or replace function app.postara_arrived(p_account_id uuid, p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_ids uuid[];
  v_back uuid[];
begin
  select array_agg(m.id) into v_ids from public.postara_messages m join public.postara_blocklist b on b.account_id = p_account_id
    and lower(m.from_email) like case b.pattern_type when 'domain' then '%' else '' end || case b.pattern_type when 'domain' then '@' else '' end
      || replace(replace(b.pattern, '\', '\\'), '_', '\_')
  where m.id = any (p_ids);
  if v_ids is not null then perform app.postara_apply(p_account_id, v_ids, 'trash'); end if;
  v_ids := array(select id from unnest(p_ids) id where id <> all (coalesce(v_ids, '{}')));
  if v_ids = '{}' then return; end if;

  -- An answer brings back what was put off, and ends reminders and sequences.
  with cancelled as (
    update public.postara_snoozes s set status = 'cancelled' from public.postara_messages m
    where m.id = any (v_ids) and m.box = 'inbox' and s.thread_id = m.thread_id and s.status = 'pending' returning s.thread_id, s.message_ids
  ), woken as (
    update public.postara_threads t set is_snoozed = false, snooze_until = null from cancelled c where t.id = c.thread_id
  ) select array_agg(id) into v_back from cancelled, unnest(message_ids) id;
  if v_back is not null then perform app.postara_apply(p_account_id, v_back, 'unarchive'); end if;
  update public.postara_threads t set remind_at = null, remind_days = null from public.postara_messages m
  where m.id = any (v_ids) and not m.is_automatic and t.id = m.thread_id and t.remind_at is not null;
  update public.postara_sequence_enrollments e set status = 'replied', next_run_at = null from public.postara_messages m
  where m.id = any (v_ids) and not m.is_automatic and e.account_id = p_account_id and e.contact_email = lower(m.from_email) and e.status in ('pending', 'running');

  perform app.postara_filter(p_account_id, v_ids, true);
  perform app.postara_tell_of_absence(p_account_id, v_ids);
  perform app.postara_tell(p_account_id, 'thread.received', jsonb_build_object('thread_id', m.thread_id, 'message_id', m.id, 'from', m.from_email,
    'subject', m.subject, 'snippet', m.snippet, 'sent_at', m.sent_at))
  from public.postara_messages m where m.id = any (v_ids) and not m.is_private and m.box = 'inbox';
end $$;

create or replace function app.postara_filter(p_account_id uuid, p_ids uuid[], p_is_arrival boolean) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v public.postara_filters;
  v_action jsonb;
  v_met uuid[];
  v_count int := 0;
  v_label_id uuid;
begin
  for v in select * from public.postara_filters where account_id = p_account_id and is_active order by priority, created_at, id loop
    continue when v.conditions = '[]' or not app.knows_conditions(v.conditions);
    execute format('select array_agg(r.id) from public.postara_filter_mails r where r.id = any ($1) and %s',
      app.filter_sql('public.postara_filter_mails', jsonb_build_object('logic', case when v.match_all then 'and' else 'or' end, 'conditions', v.conditions)))
    into v_met using p_ids;
    update public.postara_filters set last_run_at = now(), match_count = match_count + coalesce(cardinality(v_met), 0) where id = v.id;
    continue when v_met is null;
    v_count := v_count + cardinality(v_met);
    for v_action in select * from jsonb_array_elements(v.actions) loop
      if v_action ->> 'type' in ('archive', 'trash', 'mark_read', 'star', 'junk') then
        perform app.postara_apply(p_account_id, v_met, v_action ->> 'type');
      elsif v_action ->> 'type' = 'label' and trim(v_action ->> 'value') <> '' then
        insert into public.postara_labels (account_id, name) values (p_account_id, left(trim(v_action ->> 'value'), 100)) on conflict do nothing;
        select id into v_label_id from public.postara_labels where account_id = p_account_id and lower(name) = lower(left(trim(v_action ->> 'value'), 100));
        insert into public.postara_thread_labels (account_id, thread_id, label_id)
        select distinct p_account_id, thread_id, v_label_id from public.postara_messages where id = any (v_met) on conflict do nothing;
      elsif v_action ->> 'type' = 'priority' and v_action ->> 'value' = any ('{urgent,important,normal,low}') then
        update public.postara_threads set priority = v_action ->> 'value'
        where id in (select thread_id from public.postara_messages where id = any (v_met));
      elsif v_action ->> 'type' = 'forward' and p_is_arrival then
        -- What was passed on to here is not passed on again: two mailboxes would write to each other for ever.
        insert into public.postara_scheduled_sends (account_id, created_by, idempotency_key, payload)
        select p_account_id, a.user_id, format('forward %s %s', m.id, md5(v_action ->> 'value')), jsonb_build_object(
          'to', jsonb_build_array(jsonb_build_object('email', trim(v_action ->> 'value'), 'name', '')), 'subject', 'Fwd: ' || m.subject,
          'body_html', '', 'passes_on', m.id, 'automatic', 'auto-forwarded')
        from public.postara_messages m join public.postara_accounts a on a.id = m.account_id
        where m.id = any (v_met) and not m.is_forwarded and not m.is_private and lower(trim(v_action ->> 'value')) not in (lower(a.address), lower(m.from_email))
        on conflict do nothing;
        perform app.postara_plan_letters(p_account_id);
      end if;
    end loop;
  end loop;
  return v_count;
end $$;

create or replace function public.postara_run_filters(p_account_id uuid, p_before timestamptz default null, out next timestamptz, out met int)
language plpgsql security definer set search_path = '' as $$
declare v_ids uuid[];
begin
  perform from public.postara_accounts where id = p_account_id for no key update;
  select array_agg(id), min(sent_at) into v_ids, next from (
    select id, sent_at from public.postara_messages
    where account_id = p_account_id and not is_sent and (p_before is null or sent_at < p_before) order by sent_at desc, id limit 2000) m;
  met := case when v_ids is null then 0 else app.postara_filter(p_account_id, v_ids, false) end;
end $$;

select app.offer('public.postara_run_filters(uuid,timestamp with time zone)', 'service_role');

create or replace function app.postara_tell_of_absence(p_account_id uuid, p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v constant public.postara_vacation_responder := (select r from public.postara_vacation_responder r where account_id = p_account_id);
  v_own constant public.postara_accounts := (select a from public.postara_accounts a where id = p_account_id);
  m public.postara_messages;
begin
  if v.is_enabled is not true or now() < v.starts_at or now() > v.ends_at then return; end if;
  for m in
    select distinct on (lower(from_email)) * from public.postara_messages
    where id = any (p_ids) and box = 'inbox' and not is_automatic and category is null and from_email <> ''
      and lower(from_email) !~ '^(no-?reply|mailer-daemon|postmaster|bounces?)[@+._-]'
      -- Whoever wrote to a list that they are on didn't write to them.
      and exists (select from jsonb_array_elements("to" || cc) p where lower(p ->> 'email') = lower(v_own.address))
  loop
    continue when v.only_contacts and not exists (
      select from public.postara_threads where account_id = p_account_id and has_sent and participant_emails @> array[lower(m.from_email)]);
    insert into public.postara_vacation_replies as r (account_id, email) values (p_account_id, lower(m.from_email))
    on conflict (account_id, email) do update set replied_at = now()
    where r.replied_at < now() - make_interval(hours => v.throttle_per_sender_hours);
    continue when not found;
    insert into public.postara_scheduled_sends (account_id, created_by, idempotency_key, payload)
    values (p_account_id, v_own.user_id, 'away ' || m.id, jsonb_build_object(
      'to', jsonb_build_array(jsonb_build_object('email', m.from_email, 'name', coalesce(m.from_name, ''))),
      'subject', coalesce(v.subject, 'Re: ' || m.subject), 'body_html', v.body_html, 'reply_to_message_id', m.id, 'automatic', 'auto-replied'))
    on conflict do nothing;
  end loop;
  perform app.postara_plan_letters(p_account_id);
end $$;

create or replace function app.postara_tell(p_account_id uuid, p_event text, p_data jsonb) returns void
language plpgsql security definer set search_path = '' as $$
begin
  with told as (
    insert into public.postara_deliveries (account_id, webhook_id, event_type, payload)
    select account_id, id, p_event, p_data from public.postara_webhooks
    where account_id = p_account_id and is_enabled and (event_types = '{}' or p_event = any (event_types)) returning id
  )
  insert into public.due_work (kind, payload) select 'postara-webhook', jsonb_build_object('delivery_id', id) from told;
  if found then notify due_work; end if;
end $$;

create or replace function public.postara_note_delivery(p_id uuid, p_status text, p_http_status int, p_error text, p_latency int) returns void
language sql security definer set search_path = '' as $$
  update public.postara_webhooks w set failure_count = case p_status when 'delivered' then 0 else failure_count + 1 end
  from public.postara_deliveries d where d.id = p_id and w.id = d.webhook_id;
  update public.postara_deliveries set status = p_status, http_status = p_http_status, error_message = left(p_error, 500), latency_ms = p_latency,
    attempts = attempts + 1 where id = p_id;
  delete from public.postara_deliveries where created_at < now() - interval '30 days'
    and webhook_id = (select webhook_id from public.postara_deliveries where id = p_id)
$$;

select app.offer('public.postara_note_delivery(uuid,text,integer,text,integer)', 'service_role');

create or replace function app.postara_name_labels(p_threads uuid[]) returns void language sql security definer set search_path = '' as $$
  update public.postara_threads t set labels = n.labels from (
    select i as id, coalesce(array_agg(l.name order by l.name) filter (where l.id is not null), '{}') as labels
    from unnest(p_threads) i left join public.postara_thread_labels k on k.thread_id = i left join public.postara_labels l on l.id = k.label_id group by i
  ) n where t.id = n.id and t.labels <> n.labels
$$;

create or replace function app.postara_labels_changed() returns trigger language plpgsql set search_path = '' as $$
begin
  perform app.postara_name_labels(array(select distinct thread_id from changed));
  return null;
end $$;

create or replace function app.postara_label_renamed() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.postara_labels set name = new.name || substr(name, length(old.name) + 1)
  where account_id = new.account_id and starts_with(lower(name), lower(old.name) || '/') and id <> new.id;
  perform app.postara_name_labels(array(select thread_id from public.postara_thread_labels where label_id = new.id));
  return null;
end $$;

create or replace function public.postara_label(p_account_id uuid, p_label_id uuid, p_threads uuid[], p_op text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_threads constant uuid[] := app.postara_threads_for(p_account_id, 'organize', p_threads);
begin
  if p_op = 'apply' then
    insert into public.postara_thread_labels (account_id, thread_id, label_id) select p_account_id, t, p_label_id from unnest(v_threads) t on conflict do nothing;
  else
    delete from public.postara_thread_labels where account_id = p_account_id and label_id = p_label_id and thread_id = any (v_threads);
  end if;
  insert into public.postara_changes (message_id, what, account_id, wanted)
  select m.id, 'label ' || l.name, p_account_id, (p_op = 'apply')::text
  from public.postara_messages m join public.postara_labels l on l.id = p_label_id
  join public.postara_accounts a on a.id = p_account_id and a.provider = 'google'
  where m.thread_id = any (v_threads)
  on conflict (message_id, what) do update set wanted = excluded.wanted, tries = 0, changed_at = clock_timestamp();
  if found then perform app.postara_look_at(p_account_id, now()); end if;
end $$;

select app.offer('public.postara_label(uuid,uuid,uuid[],text)', 'authenticated');

create or replace function app.postara_one_default() returns trigger language plpgsql set search_path = '' as $$
begin
  update public.postara_signatures set is_default = false where account_id = new.account_id and id <> new.id and is_default;
  return new;
end $$;

create or replace function app.postara_plan_letters(p_account_id uuid) returns void language sql security definer set search_path = '' as $$
  select app.wake_work('postara-letters', min(send_at), jsonb_build_object('account_id', p_account_id, 'lane', 'letters ' || p_account_id))
  from public.postara_scheduled_sends where account_id = p_account_id and status = 'queued'
$$;

create or replace function public.postara_queue(
  p_account_id uuid, p_key text, p_letter jsonb, p_send_at timestamptz default now(), p_draft_id uuid default null, p_is_scheduled boolean default false
) returns public.postara_scheduled_sends language plpgsql security definer set search_path = '' as $$
declare
  v public.postara_scheduled_sends;
  v_is_own constant boolean := p_account_id = any (app.postara_mine('own'));
  v_file jsonb;
begin
  perform app.postara_require(p_account_id, 'send');
  if jsonb_array_length(app.list(p_letter -> 'to') || app.list(p_letter -> 'cc') || app.list(p_letter -> 'bcc')) not between 1 and 500 then
    raise exception 'A letter goes to one person at least, and to 500 at most.' using errcode = 'PT422';
  end if;
  -- Files are fetched by the server: only what the sender could open themselves.
  for v_file in select * from jsonb_array_elements(app.list(p_letter -> 'attachments')) loop
    if coalesce(v_file ->> 'path', '') not like auth.uid() || '/%' and not exists (
      select from public.postara_messages where id = app.as_id(v_file ->> 'message_id') and account_id = p_account_id and (v_is_own or not is_private))
    then
      raise exception 'One of the files isn''t yours to send.' using errcode = '42501';
    end if;
  end loop;
  if not v_is_own and exists (
    select from public.postara_messages where id = app.as_id(p_letter ->> 'reply_to_message_id') and is_private) then
    raise exception 'This mail isn''t yours to answer.' using errcode = '42501';
  end if;
  insert into public.postara_scheduled_sends (account_id, idempotency_key, payload, send_at, draft_id, is_scheduled)
  values (p_account_id, p_key, p_letter - 'automatic' - 'passes_on', greatest(p_send_at, now()), p_draft_id, p_is_scheduled)
  on conflict (account_id, idempotency_key) do nothing returning * into v;
  if v.id is null then
    select * into v from public.postara_scheduled_sends where account_id = p_account_id and idempotency_key = p_key and (created_by = auth.uid() or v_is_own);
  else
    perform app.postara_plan_letters(p_account_id);
  end if;
  return v;
end $$;

select app.offer('public.postara_queue(uuid,text,jsonb,timestamp with time zone,uuid,boolean)', 'authenticated');

create or replace function app.postara_send_of(p_id uuid) returns public.postara_scheduled_sends language sql stable security definer set search_path = '' as $$
  select s from public.postara_scheduled_sends s where id = p_id and account_id = any (app.postara_mine('send'))
    and (created_by = auth.uid() or account_id = any (app.postara_mine('own')))
$$;

create or replace function public.postara_cancel_send(p_id uuid) returns boolean language plpgsql security definer set search_path = '' as $$
begin
  update public.postara_scheduled_sends set status = 'cancelled', cancelled_at = now(), updated_at = now()
  where id = (app.postara_send_of(p_id)).id and status = 'queued';
  return found;
end $$;

select app.offer('public.postara_cancel_send(uuid)', 'authenticated');

create or replace function public.postara_send_again(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v constant public.postara_scheduled_sends := app.postara_send_of(p_id);
begin
  update public.postara_scheduled_sends set status = 'queued', send_at = now(), attempt_count = 0, last_error = null, handed_at = null, updated_at = now()
  where id = v.id and status in ('failed', 'uncertain');
  if not found then raise exception 'This letter doesn''t wait to be sent again.' using errcode = 'PT409'; end if;
  perform app.postara_plan_letters(v.account_id);
end $$;

select app.offer('public.postara_send_again(uuid)', 'authenticated');

create or replace function public.postara_claim_send(p_account_id uuid, p_id uuid default null) returns public.postara_scheduled_sends
language plpgsql security definer set search_path = '' as $$
declare v public.postara_scheduled_sends;
begin
  update public.postara_scheduled_sends set status = 'uncertain', updated_at = now(),
    last_error = 'The connection ended while the mail server took it. It may have arrived.'
  where account_id = p_account_id and status = 'sending' and handed_at < now() - interval '3 minutes';
  update public.postara_scheduled_sends set status = 'sending', attempt_count = attempt_count + 1, handed_at = null, updated_at = now()
  where id = (
    select id from public.postara_scheduled_sends
    where account_id = p_account_id and (p_id is null or id = p_id) and (p_id is not null or send_at <= now())
      and (status = 'queued' or status = 'sending' and handed_at is null and updated_at < now() - interval '3 minutes')
    order by send_at, id limit 1 for update skip locked)
  returning * into v;
  return v;
end $$;

select app.offer('public.postara_claim_send(uuid,uuid)', 'service_role');

create or replace function public.postara_begin_send(p_id uuid, p_attempt int) returns boolean language plpgsql security definer set search_path = '' as $$
begin
  update public.postara_scheduled_sends set handed_at = now(), updated_at = now()
  where id = p_id and status = 'sending' and attempt_count = p_attempt and handed_at is null;
  return found;
end $$;

select app.offer('public.postara_begin_send(uuid,integer)', 'service_role');

create or replace function public.postara_end_send(p_id uuid, p_attempt int, p_event text, p_error text default null, p_mail jsonb default null)
returns public.postara_scheduled_sends language plpgsql security definer set search_path = '' as $$
declare
  v public.postara_scheduled_sends;
  v_mail record;
  v_again constant boolean := p_event in ('later', 'held') and p_attempt < 8;
  v_status constant text := case when p_event in ('sent', 'uncertain') then p_event when v_again then 'queued' else 'failed' end;
begin
  update public.postara_scheduled_sends set status = v_status, last_error = left(p_error, 500), updated_at = now(),
    sent_at = case when v_status = 'sent' then now() end,
    send_at = case when v_again then now() + interval '1 minute' * power(3, p_attempt - 1) else send_at end
  where id = p_id and attempt_count = p_attempt and status in ('sending', 'uncertain') returning * into v;
  if v.id is null then return null; end if;
  if v_again then
    perform app.postara_plan_letters(v.account_id);
    return v;
  end if;
  if v_status = 'sent' then
    perform from public.postara_accounts where id = v.account_id for no key update;
    if p_mail is not null then
      select * into v_mail from app.postara_keep_mail(v.account_id,
        (select lower(address) from public.postara_accounts where id = v.account_id), 'sent', p_mail);
      perform app.postara_sum_up(array[v_mail.thread_id]);
      update public.postara_scheduled_sends set message_id = v_mail.id where id = v.id returning * into v;
      update public.postara_sequence_enrollments set thread_id = v_mail.thread_id where id = app.as_id(v.payload ->> 'enrollment_id');
    end if;
    delete from public.postara_drafts where id = v.draft_id and account_id = v.account_id;
  end if;
  insert into public.postara_send_log (account_id, send_id, status, error_message, metadata)
  values (v.account_id, v.id, v_status, left(p_error, 500), jsonb_build_object('subject', v.payload ->> 'subject', 'to', v.payload -> 'to'));
  perform app.postara_tell(v.account_id, case v_status when 'sent' then 'message.sent' else 'message.failed' end,
    jsonb_build_object('message_id', v.message_id, 'subject', v.payload ->> 'subject', 'to', v.payload -> 'to', 'error', p_error));
  return v;
end $$;

select app.offer('public.postara_end_send(uuid,integer,text,text,jsonb)', 'service_role');

create or replace function public.postara_note_opening(p_send_id uuid, p_user_agent text) returns void language plpgsql security definer set search_path = '' as $$
begin
  insert into public.postara_read_receipts (account_id, message_id, send_log_id, recipient_email, user_agent)
  select s.account_id, s.message_id, l.id,
    case when jsonb_array_length(app.list(s.payload -> 'to') || app.list(s.payload -> 'cc') || app.list(s.payload -> 'bcc')) = 1 then s.payload -> 'to' -> 0 ->> 'email' end,
    left(p_user_agent, 500)
  from public.postara_scheduled_sends s join public.postara_send_log l on l.send_id = s.id and l.status = 'sent'
  where s.id = p_send_id and (s.payload -> 'track_open') = 'true'
    and (select count(*) from public.postara_read_receipts r where r.message_id = s.message_id) < 200
  limit 1;
end $$;

select app.offer('public.postara_note_opening(uuid,text)', 'service_role');

create or replace function app.postara_query(p_text text) returns tsquery language plpgsql immutable set search_path = '' as $$
declare
  v_part text[];
  v_query tsquery := '';
  v_next tsquery;
  v_word text;
begin
  for v_part in select regexp_matches(left(p_text, 500), '"([^"]+)"|([^\s"]+)', 'g') loop
    v_next := '';
    if v_part[1] is not null then v_next := phraseto_tsquery('simple', app.postara_plain(v_part[1]));
    else
      for v_word in select w from regexp_split_to_table(trim(app.postara_plain(v_part[2])), '\s+') w where w <> '' loop
        v_next := v_next && to_tsquery('simple', '''' || v_word || ''':*');
      end loop;
    end if;
    v_query := v_query && v_next;
  end loop;
  return v_query;
end $$;

create or replace function app.postara_folder_sql(p_folder text) returns text language sql immutable set search_path = '' as $$
  select case p_folder
    when 'inbox' then 'not (is_archived or is_trashed or is_junk or is_snoozed)'
    when 'starred' then 'is_starred and not is_trashed'
    when 'snoozed' then 'is_snoozed and not is_trashed'
    when 'archive' then 'is_archived and not is_trashed and not is_junk and has_received'
    when 'trash' then 'is_trashed'
    when 'junk' then 'is_junk'
    when 'sent' then 'has_sent and not is_trashed'
    when 'reminders' then 'remind_at is not null and not is_trashed'
    when 'drafts' then 'false'
    else 'not is_trashed and not is_junk' end
$$;

create or replace function app.postara_filter_sql(p_filter text) returns text language sql immutable set search_path = '' as $$
  select case p_filter when 'unread' then 'not is_read' when 'starred' then 'is_starred' when 'attachments' then 'has_files'
    when 'replies' then 'message_count > 1' when 'snoozed' then 'is_snoozed' when 'important' then 'ai_priority in (''important'', ''urgent'')' else 'true' end
$$;

create or replace function app.postara_operator_sql(p_name text, p_value text) returns text language plpgsql stable set search_path = '' as $$
declare
  v constant text := lower(trim(p_value));
  v_size constant text := substring(v from '(\d{1,15})$');
  v_mail constant text := 'exists (select from public.postara_messages m where m.thread_id = t.id and %s)';
begin
  if v = '' then return 'true'; end if;
  return case p_name
    when 'from' then format('strpos(people_text, %L) > 0', v)
    when 'to' then format(v_mail, format('strpos(lower(m.to::text), %L) > 0', v))
    when 'subject' then format('strpos(lower(subject), %L) > 0', v)
    when 'label' then format('exists (select from unnest(labels) l where lower(l) = %L)', v)
    when 'category' then format('lower(category) = %L', v)
    when 'is' then case v when 'unread' then 'not is_read' when 'read' then 'is_read' when 'starred' then 'is_starred' when 'snoozed' then 'is_snoozed'
      when 'archived' then 'is_archived' when 'trashed' then 'is_trashed' else 'true' end
    when 'has' then case when v in ('attachment', 'attachments', 'file') then 'has_files'
      when v = 'link' then format(v_mail, 'm.body_text ~* ''https?://''')
      when v = 'image' then 'has_files and ' || format(v_mail, 'jsonb_path_exists(m.attachments, ''$[*] ? (@.content_type like_regex "^image/" flag "i")'')')
      else 'true' end
    when 'after' then coalesce(format('last_message_at >= %L::timestamptz', app.read_moment(trim(p_value))), 'true')
    when 'before' then coalesce(format('last_message_at < %L::timestamptz', app.read_moment(trim(p_value))), 'true')
    when 'larger' then coalesce(format('size_bytes >= %s', v_size), 'true')
    when 'smaller' then coalesce(format('size_bytes > 0 and size_bytes < %s', v_size), 'true')
    when 'size' then coalesce(case left(v, 1) when '>' then 'size_bytes > ' when '<' then 'size_bytes > 0 and size_bytes < ' when '=' then 'size_bytes = '
      else 'size_bytes >= ' end || v_size, 'true')
    else 'true' end;
end $$;

create or replace function public.postara_list(
  p_account_id uuid, p_wish jsonb, p_before timestamptz default null, p_before_id uuid default null, p_limit int default 100
) returns setof public.postara_threads language plpgsql stable security definer set search_path = '' as $$
declare
  v_where text[] := array[format('account_id = %L', p_account_id), app.postara_folder_sql(p_wish ->> 'folder')];
  v_query constant tsquery := app.postara_query(coalesce(p_wish ->> 'words', ''));
begin
  perform app.postara_require(p_account_id, 'read');
  if p_account_id <> all (app.postara_mine('own')) then v_where := v_where || 'not is_private'::text; end if;
  if p_wish ->> 'category' is not null then v_where := v_where || format('coalesce(category, ''primary'') = %L', p_wish ->> 'category'); end if;
  if p_wish ->> 'label' is not null then v_where := v_where || format('labels <> ''{}'' and labels @> %L', array[p_wish ->> 'label']); end if;
  v_where := v_where || array(select app.postara_filter_sql(f) from jsonb_array_elements_text(app.list(p_wish -> 'filters')) f);
  v_where := v_where || array(select app.postara_operator_sql(lower(key), value) from jsonb_each_text(case when jsonb_typeof(p_wish -> 'operators') = 'object' then p_wish -> 'operators' else '{}' end) limit 20);
  if numnode(v_query) > 0 then
    v_where := v_where || format('id in (select thread_id from (select thread_id from public.postara_messages where account_id = %L and words @@ %L::tsquery
      order by sent_at desc limit 2000) m)', p_account_id, v_query);
  end if;
  if p_before is not null then v_where := v_where || format('(listed_at, id) < (%L::timestamptz, %L::uuid)', p_before, p_before_id); end if;
  return query execute format('select * from public.postara_threads t where %s order by listed_at desc, id desc limit %s',
    array_to_string(v_where, ' and '), greatest(1, least(p_limit, 500)));
end $$;

select app.offer('public.postara_list(uuid,jsonb,timestamp with time zone,uuid,integer)', 'authenticated');

create or replace function public.postara_counts(p_account_id uuid, p_folder text default 'inbox') returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_filters jsonb;
  v_seen constant text := case when p_account_id = any (app.postara_mine('own')) then 'true' else 'not is_private' end;
  v_folders jsonb;
begin
  perform app.postara_require(p_account_id, 'read');
  -- Of the newest: nobody reads a number of six digits.
  execute format('select jsonb_build_object(''unread'', count(*) filter (where not is_read), ''starred'', count(*) filter (where is_starred),
    ''attachments'', count(*) filter (where has_files), ''replies'', count(*) filter (where message_count > 1), ''snoozed'', count(*) filter (where is_snoozed),
    ''important'', count(*) filter (where ai_priority in (''important'', ''urgent'')))
    from (select * from public.postara_threads where account_id = $1 and %s and %s order by listed_at desc limit 10000) t', app.postara_folder_sql(p_folder), v_seen)
  into v_filters using p_account_id;
  execute format('select jsonb_build_object(
    ''inbox'', (select count(*) from (select from public.postara_threads where account_id = $1 and not (is_archived or is_trashed or is_junk or is_snoozed) and not is_read and %1$s limit 10000) t),
    ''snoozed'', (select count(*) from public.postara_threads where account_id = $1 and is_snoozed and not is_trashed and %1$s),
    ''reminders'', (select count(*) from public.postara_threads where account_id = $1 and remind_at <= now() and %1$s))', v_seen)
  into v_folders using p_account_id;
  return jsonb_build_object('filters', v_filters, 'folders', v_folders || jsonb_build_object(
    'drafts', (select count(*) from public.postara_drafts where account_id = p_account_id and created_by = auth.uid()),
    'outbox', (select count(*) from public.postara_scheduled_sends where account_id = p_account_id and status in ('failed', 'uncertain')
      and (created_by = auth.uid() or v_seen = 'true'))));
end $$;

select app.offer('public.postara_counts(uuid,text)', 'authenticated');

create or replace function app.postara_search(p_accounts uuid[], p_query text, p_limit int)
returns table (account_id uuid, thread_id uuid, rank real, matched_message_id uuid) language plpgsql stable security definer set search_path = '' as $$
declare v_query constant tsquery := app.postara_query(p_query);
begin
  if numnode(v_query) = 0 then return; end if;
  return query execute format('select account_id, thread_id, rank, id from (
      select distinct on (thread_id) account_id, thread_id, id, sent_at,
        (ts_rank(words, %1$L::tsquery) / (1 + extract(epoch from now() - sent_at) / 31557600))::real as rank
      from (select * from public.postara_messages where account_id = any ($1) and words @@ %1$L::tsquery
        and (not is_private or account_id = any ($2)) order by sent_at desc limit 1000) m
      order by thread_id, rank desc
    ) t order by rank desc, sent_at desc limit %2$s', v_query, greatest(1, least(p_limit, 200)))
  using p_accounts, app.postara_mine('own');
end $$;

create or replace function public.search_postara_threads(p_account_id uuid, p_query text, p_limit int default 50)
returns table (thread_id uuid, rank real, matched_message_id uuid) language sql stable set search_path = '' as $$
  select s.thread_id, s.rank, s.matched_message_id
  from app.postara_search(array(select a from unnest(app.postara_mine()) a where a = p_account_id), p_query, p_limit) s
$$;

select app.offer('public.search_postara_threads(uuid,text,integer)', 'authenticated');

create or replace function public.search_postara_threads_all(p_query text, p_limit int default 50)
returns table (account_id uuid, thread_id uuid, rank real, matched_message_id uuid) language sql stable set search_path = '' as $$
  select * from app.postara_search(app.postara_mine(), p_query, p_limit)
$$;

select app.offer('public.search_postara_threads_all(text,integer)', 'authenticated');

create or replace function app.postara_plain(p_text text) returns text language sql immutable set search_path = '' as $$
  select translate(app.search_form(p_text), '@._-/:+=&?#%\''’<>()', '                  ')
$$;

create or replace function app.postara_words(p_subject text, p_people text, p_body text) returns tsvector
language sql immutable set search_path = '' as $$
  select setweight(to_tsvector('simple', app.postara_plain(left(p_subject, 1000))), 'A')
    || setweight(to_tsvector('simple', app.postara_plain(left(p_people, 4000))), 'B')
    || to_tsvector('simple', app.postara_plain(left(coalesce(p_body, ''), 50000)))
$$;

create or replace function app.postara_thread_for(p_account_id uuid, p_names text[]) returns uuid language plpgsql set search_path = '' as $$
declare
  v_keys constant uuid[] := array(select distinct md5(n)::uuid from unnest(p_names) n);
  v_found constant uuid[] := array(
    select t.id from public.postara_threads t where t.id in (
      select thread_id from public.postara_thread_keys where account_id = p_account_id and key = any (v_keys))
    order by t.message_count desc, t.id);
  v_id uuid := v_found[1];
begin
  if v_id is null then
    insert into public.postara_threads (account_id) values (p_account_id) returning id into v_id;
  elsif cardinality(v_found) > 1 then
    update public.postara_messages set thread_id = v_id where thread_id = any (v_found[2:]);
    update public.postara_thread_keys set thread_id = v_id where thread_id = any (v_found[2:]);
    insert into public.postara_thread_labels (account_id, thread_id, label_id)
    select distinct account_id, v_id, label_id from public.postara_thread_labels where thread_id = any (v_found[2:]) on conflict do nothing;
    update public.postara_snoozes set thread_id = v_id where thread_id = any (v_found[2:]);
    update public.postara_drafts set reply_to_thread_id = v_id where reply_to_thread_id = any (v_found[2:]);
    update public.postara_sequence_enrollments set thread_id = v_id where thread_id = any (v_found[2:]);
    update public.postara_threads t set is_snoozed = o.is_snoozed, snooze_until = o.snooze_until, woke_at = o.woke_at,
      is_pinned = o.is_pinned, is_muted = o.is_muted, remind_at = o.remind_at, remind_days = o.remind_days, priority = o.priority
    from (select bool_or(is_snoozed) as is_snoozed, max(snooze_until) as snooze_until, max(woke_at) as woke_at, bool_or(is_pinned) as is_pinned,
        bool_or(is_muted) as is_muted, min(remind_at) as remind_at, min(remind_days) as remind_days, min(priority) as priority
      from public.postara_threads where id = any (v_found)) o
    where t.id = v_id;
    delete from public.postara_threads where id = any (v_found[2:]);
  end if;
  insert into public.postara_thread_keys (account_id, key, thread_id) select p_account_id, k, v_id from unnest(v_keys) k
  on conflict (account_id, key) do nothing;
  return v_id;
end $$;

create or replace function app.postara_sum_up(p_threads uuid[]) returns void language plpgsql security definer set search_path = '' as $$
begin
  with m as (
    select *, coalesce(sent_at, created_at) as at from public.postara_messages where thread_id = any (p_threads)
  ), summed as (
    select thread_id, count(*)::int as message_count, max(at) as last_message_at, max(seq) as last_seq,
      bool_and(is_read or is_sent) as is_read, bool_or(is_starred) as is_starred, not bool_or(box = 'inbox') as is_archived,
      bool_or(box = 'trash') and not bool_or(box in ('inbox', 'archive')) as is_trashed,
      bool_or(box = 'junk') and not bool_or(box in ('inbox', 'archive', 'trash')) as is_junk,
      lower(string_agg(distinct from_name, ' ')) as names, bool_or(is_sent) as has_sent, bool_or(not is_sent) as has_received, bool_or(attachments <> '[]') as has_files,
      sum(size_bytes)::bigint as size_bytes, bool_or(is_private) as is_private,
      regexp_replace((array_agg(subject order by at, seq))[1], '^\s*((re|aw|sv|antw)\s*:\s*)+', '', 'i') as subject,
      (array_agg(snippet order by at desc, seq desc) filter (where snippet <> ''))[1] as snippet,
      (array_agg(from_name order by at desc, seq desc) filter (where not is_sent))[1] as sender_name,
      (array_agg(category order by at desc, seq desc) filter (where not is_sent))[1] as category,
      (array_agg(is_urgent order by at desc, seq desc) filter (where not is_sent))[1] as is_urgent
    from m group by thread_id
  ), met as (
    select thread_id, (array_agg(email order by is_sender desc, at desc, n))[1:50] as people from (
      select distinct on (m.thread_id, p.email) m.thread_id, p.email, p.n = 1 and not m.is_sent as is_sender, m.at, p.n
      from m cross join unnest(m.people) with ordinality p (email, n)
      order by m.thread_id, p.email, p.n = 1 and not m.is_sent desc, m.at desc
    ) p group by thread_id
  )
  update public.postara_threads t set
    message_count = s.message_count, last_message_at = s.last_message_at, last_seq = s.last_seq, is_read = s.is_read, is_starred = s.is_starred,
    is_archived = s.is_archived, is_trashed = s.is_trashed, is_junk = s.is_junk, has_sent = s.has_sent, has_received = s.has_received,
    has_files = s.has_files, size_bytes = s.size_bytes, is_private = s.is_private, subject = s.subject, snippet = s.snippet,
    sender_name = s.sender_name, category = s.category, participant_emails = coalesce(met.people, '{}'),
    people_text = concat_ws(' ', s.names, array_to_string(met.people, ' ')),
    ai_priority = case when s.is_urgent then 'urgent' when s.category is not null then 'low' when s.has_sent and s.has_received then 'important' else 'normal' end,
    listed_at = greatest(s.last_message_at, t.woke_at), updated_at = now()
  from summed s left join met using (thread_id) where t.id = s.thread_id;
  -- Whatever of a thread is for its owner alone makes all of it so: answers quote each other.
  update public.postara_messages m set is_private = true from public.postara_threads t
  where t.id = any (p_threads) and t.is_private and m.thread_id = t.id and not m.is_private;
  delete from public.postara_threads t where id = any (p_threads) and not exists (select from public.postara_messages where thread_id = t.id);
end $$;

create or replace function app.postara_settle(p_ids uuid[]) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.postara_messages m set box = p.box, gone_at = null
  from (
    select p.message_id, case when bool_or(f.role = 'inbox') then 'inbox' when bool_or(f.role = 'trash') then 'trash'
      when bool_or(f.role = 'junk') then 'junk' when bool_or(f.role = 'sent') then 'sent' else 'archive' end as box
    from public.postara_places p join public.postara_folders f on f.id = p.folder_id where p.message_id = any (p_ids) group by 1
  ) p
  where m.id = p.message_id and (m.box <> p.box or m.gone_at is not null)
    and not exists (select from public.postara_changes c where c.message_id = m.id and c.what = 'box');
  update public.postara_messages m set gone_at = clock_timestamp()
  where id = any (p_ids) and gone_at is null and not exists (select from public.postara_places where message_id = m.id);
end $$;

create or replace function app.postara_keep_mail(
  p_account_id uuid, p_own text, p_box text, v jsonb, out id uuid, out thread_id uuid, out is_new boolean
) language plpgsql set search_path = '' as $$
#variable_conflict use_column
declare
  v_people text[];
  v_names text;
  v_is_sent constant boolean := lower(v ->> 'from_email') = p_own or p_box = 'sent';
begin
  select m.id, m.thread_id, false into id, thread_id, is_new from public.postara_messages m
  where m.account_id = p_account_id and m.mail_key = md5(v ->> 'mail_id')::uuid;
  if found then return; end if;
  is_new := true;
  thread_id := app.postara_thread_for(p_account_id, array(select jsonb_array_elements_text(v -> 'answers')) || (v ->> 'mail_id'));
  select coalesce(array_agg(email order by n), '{}'), string_agg(concat_ws(' ', email, name), ' ') into v_people, v_names from (
    select email, min(n) as n, min(name) as name from (
      select lower(v ->> 'from_email') as email, 0 as n, v ->> 'from_name' as name
      union all
      select lower(e.p ->> 'email'), e.o, e.p ->> 'name'
      from jsonb_array_elements((v -> 'to') || (v -> 'cc') || (v -> 'bcc')) with ordinality e (p, o)
    ) a where email <> p_own and email like '%@%' group by email
  ) p;
  insert into public.postara_messages as m (account_id, thread_id, mail_id, answers, subject, from_email, from_name, "to", cc, bcc, reply_to, people,
    sent_at, snippet, body_text, attachments, size_bytes, is_read, is_starred, is_sent, is_automatic, is_urgent, is_forwarded, is_private,
    category, leave_link, box, words)
  values (p_account_id, thread_id, v ->> 'mail_id', array(select jsonb_array_elements_text(v -> 'answers')), v ->> 'subject',
    v ->> 'from_email', v ->> 'from_name', v -> 'to', v -> 'cc', v -> 'bcc', v -> 'reply_to', v_people[1:100],
    least((v ->> 'sent_at')::timestamptz, now()), v ->> 'snippet', v ->> 'body_text', v -> 'attachments', (v ->> 'size_bytes')::bigint,
    (v ->> 'is_read')::boolean, (v ->> 'is_starred')::boolean, v_is_sent, (v ->> 'is_automatic')::boolean, (v ->> 'is_urgent')::boolean,
    (v ->> 'is_forwarded')::boolean, (v ->> 'is_private')::boolean, v ->> 'category', v ->> 'leave_link', p_box,
    app.postara_words(v ->> 'subject', v_names, v ->> 'body_text'))
  returning m.id into id;
end $$;

create or replace function public.postara_store(p_folder_id uuid, p_mails jsonb, p_place jsonb default '{}', p_is_new boolean default false)
returns uuid[] language plpgsql security definer set search_path = '' as $$
declare
  v_folder public.postara_folders;
  v_own text;
  v jsonb;
  v_kept record;
  v_ids uuid[] := '{}';
  v_threads uuid[];
  v_new uuid[] := '{}';
begin
  select * into v_folder from public.postara_folders where id = p_folder_id;
  -- One after the other: two of them could find that a mail is new.
  select lower(address) into v_own from public.postara_accounts where id = v_folder.account_id and connection_id is not null for no key update;
  if v_own is null then return '{}'; end if;
  for v in select * from jsonb_array_elements(p_mails) loop
    select * into v_kept from app.postara_keep_mail(v_folder.account_id, v_own, coalesce(v_folder.role, 'archive'), v);
    insert into public.postara_places (folder_id, uid, message_id) values (p_folder_id, (v ->> 'uid')::bigint, v_kept.id)
    on conflict (folder_id, uid) do update set message_id = excluded.message_id;
    v_ids := v_ids || v_kept.id;
    if p_is_new and v_kept.is_new and v_folder.role is distinct from 'junk' then v_new := v_new || v_kept.id; end if;
  end loop;
  if v_ids <> '{}' then
    perform app.postara_settle(v_ids);
    v_threads := array(select distinct thread_id from public.postara_messages where id = any (v_ids));
    insert into public.postara_thread_labels (account_id, thread_id, label_id)
    select l.account_id, t, l.id from public.postara_labels l cross join unnest(v_threads) t where l.folder_id = p_folder_id on conflict do nothing;
    perform app.postara_sum_up(v_threads);
  end if;
  update public.postara_folders set
    low_uid = least((p_place ->> 'low')::bigint, low_uid), high_uid = greatest((p_place ->> 'high')::bigint, high_uid)
  where id = p_folder_id;
  v_new := array(select id from public.postara_messages where id = any (v_new) and not is_sent);
  if v_new <> '{}' then perform app.postara_arrived(v_folder.account_id, v_new); end if;
  return v_new;
end $$;

select app.offer('public.postara_store(uuid,jsonb,jsonb,boolean)', 'service_role');

create or replace function public.postara_keep_folders(p_account_id uuid, p_folders jsonb) returns setof public.postara_folders
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.postara_accounts where id = p_account_id for no key update;
  delete from public.postara_folders where account_id = p_account_id
    and path not in (select f ->> 'path' from jsonb_array_elements(p_folders) f);
  insert into public.postara_folders as f (account_id, path, name, role, validity)
  select p_account_id, n ->> 'path', n ->> 'name', n ->> 'role', n ->> 'validity' from jsonb_array_elements(p_folders) n
  on conflict (account_id, path) do update set name = excluded.name, role = excluded.role
  where (f.name, f.role) is distinct from (excluded.name, excluded.role);
  update public.postara_labels l set folder_id = f.id from public.postara_folders f
  where f.account_id = p_account_id and f.role is null and l.account_id = p_account_id and lower(l.name) = lower(left(f.name, 100)) and l.folder_id is null;
  insert into public.postara_labels (account_id, name, folder_id)
  select p_account_id, left(f.name, 100), f.id from public.postara_folders f
  where f.account_id = p_account_id and f.role is null and trim(f.name) <> ''
    and not exists (select from public.postara_labels where folder_id = f.id)
  on conflict do nothing;
  return query select * from public.postara_folders where account_id = p_account_id
    order by array_position('{inbox,sent}', role) nulls last, role is null, path;
end $$;

select app.offer('public.postara_keep_folders(uuid,jsonb)', 'service_role');

create or replace function public.postara_begin_folder(p_folder_id uuid, p_validity text) returns void language sql security definer set search_path = '' as $$
  delete from public.postara_places where folder_id = p_folder_id;
  update public.postara_folders set validity = p_validity, low_uid = null, high_uid = null, mark_place = null where id = p_folder_id
$$;

select app.offer('public.postara_begin_folder(uuid,text)', 'service_role');

create or replace function public.postara_keep_marks(p_folder_id uuid, p_marks jsonb, p_mark_place text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_threads uuid[];
begin
  perform from public.postara_accounts where id = (select account_id from public.postara_folders where id = p_folder_id) for no key update;
  with marks as (
    select p.message_id, (value ->> 0)::boolean as is_read, (value ->> 1)::boolean as is_starred
    from jsonb_each(p_marks) join public.postara_places p on p.folder_id = p_folder_id and p.uid = key::bigint
  ), kept as (
    select m.id, case when exists (select from public.postara_changes where message_id = m.id and what = 'read') then m.is_read else k.is_read end as is_read,
      case when exists (select from public.postara_changes where message_id = m.id and what = 'starred') then m.is_starred else k.is_starred end as is_starred
    from marks k join public.postara_messages m on m.id = k.message_id
  ), changed as (
    update public.postara_messages m set is_read = k.is_read, is_starred = k.is_starred from kept k
    where m.id = k.id and (m.is_read, m.is_starred) <> (k.is_read, k.is_starred) returning m.thread_id
  )
  select array_agg(distinct thread_id) into v_threads from changed;
  if v_threads is not null then perform app.postara_sum_up(v_threads); end if;
  if p_mark_place is not null then update public.postara_folders set mark_place = p_mark_place where id = p_folder_id; end if;
end $$;

select app.offer('public.postara_keep_marks(uuid,jsonb,text)', 'service_role');

create or replace function public.postara_keep_present(p_folder_id uuid, p_uids bigint[], p_until bigint) returns int
language plpgsql security definer set search_path = '' as $$
declare v_ids uuid[];
begin
  perform from public.postara_accounts where id = (select account_id from public.postara_folders where id = p_folder_id) for no key update;
  with gone as (
    delete from public.postara_places p where folder_id = p_folder_id and uid <= p_until
      and not exists (select from unnest(p_uids) u where u = p.uid) returning message_id
  ) select array_agg(message_id) into v_ids from gone;
  if v_ids is null then return 0; end if;
  perform app.postara_settle(v_ids);
  perform app.postara_sum_up(array(select distinct thread_id from public.postara_messages where id = any (v_ids)));
  return cardinality(v_ids);
end $$;

select app.offer('public.postara_keep_present(uuid,bigint[],bigint)', 'service_role');

create or replace function public.postara_end_round(p_account_id uuid, p_began timestamptz, p_there int) returns void
language plpgsql security definer set search_path = '' as $$
declare v_threads uuid[];
begin
  with gone as (
    delete from public.postara_messages where account_id = p_account_id and gone_at < p_began returning thread_id
  ) select array_agg(distinct thread_id) into v_threads from gone;
  if v_threads is not null then perform app.postara_sum_up(v_threads); end if;
  update public.postara_accounts a set looked_at = now(), error = null, mails_there = coalesce(p_there, mails_there),
    mails_here = (select count(*) from public.postara_places p join public.postara_folders f on f.id = p.folder_id where f.account_id = a.id)
  where id = p_account_id and (mails_here < mails_there or mails_there <> p_there or error is not null or looked_at is null or looked_at < now() - interval '1 minute');
end $$;

select app.offer('public.postara_end_round(uuid,timestamptz,integer)', 'service_role');

create or replace function public.postara_unread_texts(p_account_id uuid, p_most int) returns table (id uuid, path text, uid bigint)
language sql stable security definer set search_path = '' as $$
  select distinct on (m.sent_at, m.id) m.id, f.path, p.uid from (
    select n.id, n.sent_at, n.body_text from public.postara_messages n where n.account_id = p_account_id order by n.sent_at desc, n.id limit 10000
  ) m join public.postara_places p on p.message_id = m.id join public.postara_folders f on f.id = p.folder_id
  where m.body_text is null order by m.sent_at desc, m.id limit p_most
$$;

select app.offer('public.postara_unread_texts(uuid,integer)', 'service_role');

create or replace function public.postara_keep_texts(p_texts jsonb) returns void language plpgsql security definer set search_path = '' as $$
declare v_threads uuid[];
begin
  with kept as (
    update public.postara_messages m set body_text = t.text, snippet = t.snippet, is_private = m.is_private or t.is_private,
      words = app.postara_words(m.subject, concat_ws(' ', m.from_name, array_to_string(m.people, ' '), (
        select string_agg(p ->> 'name', ' ') from jsonb_array_elements(m.to || m.cc) p)), t.text)
    from jsonb_to_recordset(p_texts) t (id uuid, text text, snippet text, is_private boolean)
    where m.id = t.id returning m.thread_id
  ) select array_agg(distinct thread_id) into v_threads from kept;
  if v_threads is not null then perform app.postara_sum_up(v_threads); end if;
end $$;

select app.offer('public.postara_keep_texts(jsonb)', 'service_role');

create or replace function public.postara_place_of(p_message_id uuid) returns table (path text, uid bigint, validity text)
language sql stable security definer set search_path = '' as $$
  select f.path, p.uid, f.validity from public.postara_places p join public.postara_folders f on f.id = p.folder_id
  where p.message_id = p_message_id order by f.role is null limit 1
$$;

select app.offer('public.postara_place_of(uuid)', 'service_role');

create or replace function public.prepare_set_password(p_user_id uuid) returns void language sql security definer set search_path = '' as $$
  select app.ask('password_set', jsonb_build_object('user_id', p_user_id))
$$;

select app.offer('public.prepare_set_password(uuid)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

select app.touches('public.postara_accounts'), app.touches('public.postara_drafts'), app.touches('public.postara_filters'),
  app.touches('public.postara_sequences'), app.touches('public.postara_vacation_responder');

select app.lock_table('public.postara_accounts');
revoke insert, update on public.postara_accounts from authenticated;
grant update (display_name, ai_since, alerts) on public.postara_accounts to authenticated;
create policy read on public.postara_accounts for select to authenticated
  using (connection_id is not null and user_id = (select auth.uid()) or id = any ((select app.postara_mine())::uuid[]));
create policy change on public.postara_accounts for update to authenticated using (id = any ((select app.postara_mine('own'))::uuid[]));
revoke delete on public.postara_accounts from authenticated;

select app.postara_protect_mail('public.postara_threads', true), app.postara_protect_mail('public.postara_messages', true),
  app.postara_protect_mail('public.postara_snoozes', false), app.postara_protect_mail('public.postara_folders', false),
  app.postara_protect_mail('public.postara_thread_labels', false), app.postara_protect_mail('public.postara_read_receipts', false);
select app.lock_table('public.postara_places'), app.lock_table('public.postara_thread_keys'), app.lock_table('public.postara_changes'),
  app.lock_table('public.postara_vacation_replies');
revoke all on public.postara_places, public.postara_thread_keys, public.postara_changes, public.postara_vacation_replies from authenticated;

select app.postara_protect('organize', 'public.postara_labels', 'public.postara_saved_searches');
select app.postara_protect('send', 'public.postara_signatures', 'public.postara_templates');
-- What acts by itself would go on for a former delegate.
select app.postara_protect('own', 'public.postara_filters', 'public.postara_webhooks', 'public.postara_sequences', 'public.postara_sequence_steps',
  'public.postara_sequence_enrollments', 'public.postara_blocklist', 'public.postara_vacation_responder', 'public.postara_delegates',
  'public.postara_deliveries', 'public.postara_scores');
revoke insert, update on public.postara_delegates from authenticated;
grant update (permissions) on public.postara_delegates to authenticated;
revoke insert, update, delete on public.postara_deliveries, public.postara_scores from authenticated;
select app.hide_columns('public.postara_webhooks', 'signing_secret');
-- Whoever was let in sees that, and can leave.
create policy theirs on public.postara_delegates for select to authenticated using (delegate_user_id = (select auth.uid()));
create policy leave on public.postara_delegates for delete to authenticated using (delegate_user_id = (select auth.uid()));

-- What somebody writes is theirs until it has left.
select app.lock_table('public.postara_drafts');
create policy own on public.postara_drafts to authenticated
  using (created_by = (select auth.uid()) and account_id = any ((select app.postara_mine('send'))::uuid[]))
  with check (created_by = (select auth.uid()) and account_id = any ((select app.postara_mine('send'))::uuid[]));
select app.postara_protect_mail('public.postara_scheduled_sends', false), app.postara_protect_mail('public.postara_send_log', false);
create policy of_sender on public.postara_scheduled_sends as restrictive to authenticated
  using (created_by = (select auth.uid()) or account_id = any ((select app.postara_mine('own'))::uuid[]));
create policy of_sender on public.postara_send_log as restrictive to authenticated
  using (send_id in (select id from public.postara_scheduled_sends));

create trigger labels_added after insert on public.postara_thread_labels referencing new table as changed
  for each statement execute function app.postara_labels_changed();
create trigger labels_removed after delete on public.postara_thread_labels referencing old table as changed
  for each statement execute function app.postara_labels_changed();
create trigger renamed after update of name on public.postara_labels for each row
  when (new.name <> old.name) execute function app.postara_label_renamed();
create trigger one_default before insert or update of is_default on public.postara_signatures for each row
  when (new.is_default) execute function app.postara_one_default();

-- The words of a mail, as filters ask for them.
create view public.postara_filter_mails with (security_invoker = true) as
select m.id, m.account_id, concat_ws(' ', m.from_name, m.from_email) as sender,
  (select string_agg(concat_ws(' ', p ->> 'name', p ->> 'email'), ', ') from jsonb_array_elements(m."to" || m.cc) p) as recipients,
  m.subject, coalesce(m.body_text, m.snippet) as body,
  (select string_agg(f ->> 'filename', ', ') from jsonb_array_elements(m.attachments) f) as files,
  round(m.size_bytes / 1048576.0, 1) as megabytes, coalesce(m.category, 'primary') as category
from public.postara_messages m;
revoke all on public.postara_filter_mails from anon, authenticated;
grant select on public.postara_filter_mails to authenticated;

select app.announce('public.postara_accounts', 'public.postara_threads', 'public.postara_messages', 'public.postara_labels', 'public.postara_drafts',
  'public.postara_scheduled_sends', 'public.postara_saved_searches', 'public.postara_signatures', 'public.postara_templates', 'public.postara_filters',
  'public.postara_webhooks', 'public.postara_sequences', 'public.postara_sequence_steps', 'public.postara_sequence_enrollments', 'public.postara_blocklist',
  'public.postara_delegates');
select app.repeat_work('postara-look', 'app.postara_plan_look', 'account_id');
select app.answer('password_set', 'postara', 'app.postara_doubt_owner');
select app.offer_bucket('postara-attachments', 'person');

-- What customers ask, and who answers them.

-- ---------------------------------------------------------------- the desk itself

-- How the people of a workspace answer, beside what the tables below say.
create table public.assistra_settings (
  workspace_id uuid primary key references public.workspaces (id) on delete cascade,
  has_surveys boolean not null default false,
  updated_at timestamptz not null default now()
);
select app.touches('public.assistra_settings');
select app.protect_workspace('public.assistra_settings', 'viewer', 'admin');

create table app.assistra_numbers (
  workspace_id uuid primary key references public.workspaces (id) on delete cascade,
  last_number int not null
);

-- The mailbox that customers write to. Its password is written once and never read again by people.
create table public.assistra_mailboxes (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null unique references public.workspaces (id) on delete cascade,
  address text not null check (address ~ '^[^\s@,;<>]+@[^\s@,;<>]+$'),
  host text not null check (trim(host) <> ''),
  port int not null default 993 check (port between 1 and 65535),
  username text not null,
  password text not null,
  -- How far it is read.
  validity text not null,
  last_uid bigint not null,
  read_at timestamptz,
  failed_since timestamptz,
  error text,
  created_at timestamptz not null default now()
);
select app.protect_workspace('public.assistra_mailboxes', 'admin', 'admin');
revoke insert, update on public.assistra_mailboxes from authenticated;
select app.hide_columns('public.assistra_mailboxes', 'password');

-- ---------------------------------------------------------------- customers and tickets

create table public.assistra_contacts (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  email text check (email ~ '^[^\s@,;<>]+@[^\s@,;<>]+$' and length(email) <= 320),
  phone text check (length(phone) <= 100),
  company text check (length(company) <= 300),
  notes text check (length(notes) <= 20000),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, workspace_id)
);
create unique index assistra_contacts_email on public.assistra_contacts (workspace_id, lower(email));
create index on public.assistra_contacts (workspace_id, name, id);
create index on public.assistra_contacts using gin (to_tsvector('simple', app.search_form(name || ' ' || coalesce(email, '')))) with (fastupdate = off);
select app.touches('public.assistra_contacts');
select app.protect_workspace('public.assistra_contacts');

create table public.assistra_tickets (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  ticket_number int not null,
  subject text not null check (trim(subject) <> '' and length(subject) <= 500),
  description text not null default '' check (length(description) <= 20000),
  status text not null default 'new' check (status in ('new', 'open', 'pending', 'on_hold', 'resolved', 'closed')),
  priority text not null default 'medium' check (priority in ('low', 'medium', 'high', 'urgent', 'critical')),
  channel text not null default 'email' check (channel <> '' and length(channel) <= 50),
  tags text[] not null default '{}' check (cardinality(tags) <= 100),
  contact_id uuid,
  assignee_id uuid references auth.users (id) on delete set null,
  -- Who typed it, where no customer did.
  created_by uuid references auth.users (id) on delete set null,
  updated_by uuid references auth.users (id) on delete set null,
  snoozed_until timestamptz,
  resolved_at timestamptz,
  closed_at timestamptz,
  satisfaction_rating int check (satisfaction_rating between 1 and 5),
  ai_category text check (length(ai_category) <= 100),
  ai_sentiment text check (length(ai_sentiment) <= 100),
  -- Since when the customer waits for an answer.
  waiting_since timestamptz,
  first_response_at timestamptz,
  -- The promises of its priority. The clock stands while nobody here has to act.
  first_response_due timestamptz,
  resolution_due timestamptz,
  first_response_missed_at timestamptz,
  resolution_missed_at timestamptz,
  paused_at timestamptz,
  paused_for interval not null default '0',
  survey_due_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (workspace_id, ticket_number),
  unique (id, workspace_id),
  foreign key (contact_id, workspace_id) references public.assistra_contacts (id, workspace_id) on delete set null (contact_id)
);
create index on public.assistra_tickets (workspace_id, id) where status <> 'closed';
create index on public.assistra_tickets (workspace_id, updated_at desc, id) where status = 'closed';
create index on public.assistra_tickets (workspace_id, created_at);
create index on public.assistra_tickets (contact_id, created_at desc);
create index on public.assistra_tickets (assignee_id) where status not in ('resolved', 'closed');
create index on public.assistra_tickets using gin (to_tsvector('simple', app.search_form(subject))) with (fastupdate = off);
create index on public.assistra_tickets (first_response_due)
  where first_response_at is null and first_response_missed_at is null and paused_at is null;
create index on public.assistra_tickets (resolution_due) where resolution_missed_at is null and paused_at is null;
create index on public.assistra_tickets (survey_due_at) where survey_due_at is not null;
create index on public.assistra_tickets (resolved_at) where status = 'resolved';
select app.protect_workspace('public.assistra_tickets');
-- One function opens tickets, whichever way they come in. They are closed, never deleted.
revoke insert, update, delete on public.assistra_tickets from authenticated;
grant update (subject, status, priority, tags, contact_id, assignee_id, snoozed_until) on public.assistra_tickets to authenticated;
select app.keep_list('public.assistra_tickets', 'workspace_id');

create table public.assistra_messages (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  ticket_id uuid not null,
  body text not null check (trim(body) <> '' and length(body) <= 200000),
  -- The mails that came along below it.
  earlier text check (length(earlier) <= 200000),
  sender_type text not null default 'agent' check (sender_type in ('agent', 'customer')),
  sender_id uuid references auth.users (id) on delete set null,
  sender_name text,
  sender_email text,
  is_internal boolean not null default false,
  -- A machine wrote it: an out-of-office notice, or a rule.
  is_automatic boolean not null default false,
  -- By which it is known among mails.
  mail_id text check (length(mail_id) <= 1000),
  -- Its letter to the customer, and what became of it.
  letter_id uuid unique,
  -- Those that may have arrived all the same: an answer to them still belongs here.
  former_letters uuid[] not null default '{}',
  delivery text check (delivery in ('waiting', 'sent', 'held', 'failed', 'uncertain', 'dropped', 'bounced', 'no_address')),
  delivery_error text,
  -- What one step does has an order.
  created_at timestamptz not null default clock_timestamp(),
  unique (id, workspace_id),
  foreign key (ticket_id, workspace_id) references public.assistra_tickets (id, workspace_id) on delete cascade,
  -- A note never leaves.
  check (not is_internal or letter_id is null)
);
create index on public.assistra_messages (ticket_id, created_at);
create index on public.assistra_messages using gin (former_letters) where former_letters <> '{}';
create unique index on public.assistra_messages (workspace_id, mail_id) where mail_id is not null;
-- Words that wait to be sorted in make each search slower, and nothing sorts them in at night.
create index on public.assistra_messages using gin (to_tsvector('simple', app.search_form(left(body, 20000)))) with (fastupdate = off);
select app.protect_workspace('public.assistra_messages');
-- What was said stands.
revoke insert, update, delete on public.assistra_messages from authenticated;
grant insert (id, workspace_id, ticket_id, body, sender_type, sender_id, sender_name, sender_email, is_internal)
  on public.assistra_messages to authenticated;

-- What came with a customer's mail.
create table public.assistra_attachments (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  message_id uuid not null,
  file_name text not null,
  file_size bigint not null default 0,
  -- Below "<workspace>/assistra/"; none where it could not be kept.
  file_key text,
  created_at timestamptz not null default now(),
  foreign key (message_id, workspace_id) references public.assistra_messages (id, workspace_id) on delete cascade
);
create index on public.assistra_attachments (message_id);
create index on public.assistra_attachments (workspace_id, file_key);
select app.protect_workspace('public.assistra_attachments');
select app.only_read('public.assistra_attachments');

create table public.assistra_ticket_activity (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  ticket_id uuid not null,
  actor_id uuid references auth.users (id) on delete set null,
  actor_name text,
  activity_type text not null check (activity_type <> '' and length(activity_type) <= 100),
  old_value text,
  new_value text,
  metadata jsonb,
  created_at timestamptz not null default clock_timestamp(),
  foreign key (ticket_id, workspace_id) references public.assistra_tickets (id, workspace_id) on delete cascade
);
create index on public.assistra_ticket_activity (ticket_id, created_at);
select app.protect_workspace('public.assistra_ticket_activity');
select app.only_read('public.assistra_ticket_activity');

-- ---------------------------------------------------------------- around a ticket

create table public.assistra_scheduled_messages (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  ticket_id uuid not null,
  sender_id uuid references auth.users (id) on delete set null,
  sender_name text,
  sender_email text,
  body text not null check (trim(body) <> '' and length(body) <= 200000),
  is_internal boolean not null default false,
  scheduled_for timestamptz not null,
  status text not null default 'pending' check (status in ('pending', 'cancelled', 'sent', 'failed')),
  error text,
  cancelled_at timestamptz,
  -- When it is tried again, where it had to wait.
  retry_at timestamptz,
  created_at timestamptz not null default now(),
  foreign key (ticket_id, workspace_id) references public.assistra_tickets (id, workspace_id) on delete cascade
);
create index on public.assistra_scheduled_messages (ticket_id);
create index on public.assistra_scheduled_messages (coalesce(retry_at, scheduled_for)) where status = 'pending';
select app.protect_workspace('public.assistra_scheduled_messages');
revoke insert, update, delete on public.assistra_scheduled_messages from authenticated;
grant insert (workspace_id, ticket_id, sender_id, sender_name, sender_email, body, is_internal, scheduled_for)
  on public.assistra_scheduled_messages to authenticated;
-- It can be withdrawn for as long as it hasn't left, and nothing else.
grant update (status, cancelled_at) on public.assistra_scheduled_messages to authenticated;
create policy only_withdraw on public.assistra_scheduled_messages as restrictive for update to authenticated
  using (status = 'pending') with check (status = 'cancelled');

create table public.assistra_ticket_watchers (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  ticket_id uuid not null,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  -- What happened since the last mail about it, and when the next one goes out.
  news int not null default 0,
  mail_due_at timestamptz,
  created_at timestamptz not null default now(),
  unique (ticket_id, user_id),
  foreign key (ticket_id, workspace_id) references public.assistra_tickets (id, workspace_id) on delete cascade
);
create index on public.assistra_ticket_watchers (mail_due_at) where mail_due_at is not null;
select app.protect_workspace('public.assistra_ticket_watchers', 'viewer', 'viewer');
create policy own_to_add on public.assistra_ticket_watchers as restrictive for insert to authenticated
  with check (user_id = (select auth.uid()));
create policy own_to_remove on public.assistra_ticket_watchers as restrictive for delete to authenticated
  using (user_id = (select auth.uid()));
revoke insert, update on public.assistra_ticket_watchers from authenticated;
grant insert (id, workspace_id, ticket_id, user_id) on public.assistra_ticket_watchers to authenticated;

create table public.assistra_agent_presence (
  workspace_id uuid not null,
  ticket_id uuid not null,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  last_seen_at timestamptz not null default now(),
  primary key (ticket_id, user_id),
  foreign key (ticket_id, workspace_id) references public.assistra_tickets (id, workspace_id) on delete cascade
);
select app.protect_workspace('public.assistra_agent_presence', 'viewer', 'viewer');
create policy own_to_add on public.assistra_agent_presence as restrictive for insert to authenticated
  with check (user_id = (select auth.uid()));
create policy own_to_change on public.assistra_agent_presence as restrictive for update to authenticated
  using (user_id = (select auth.uid()));
create policy own_to_remove on public.assistra_agent_presence as restrictive for delete to authenticated
  using (user_id = (select auth.uid()));

create table public.assistra_time_entries (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  ticket_id uuid not null,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  duration_seconds int not null check (duration_seconds > 0),
  is_billable boolean not null default false,
  description text check (length(description) <= 2000),
  created_at timestamptz not null default now(),
  foreign key (ticket_id, workspace_id) references public.assistra_tickets (id, workspace_id) on delete cascade
);
create index on public.assistra_time_entries (ticket_id, created_at desc);
select app.protect_workspace('public.assistra_time_entries');
create policy own_to_add on public.assistra_time_entries as restrictive for insert to authenticated
  with check (user_id = (select auth.uid()));
create policy own_to_remove on public.assistra_time_entries as restrictive for delete to authenticated
  using (user_id = (select auth.uid()) or workspace_id = any ((select app.my_workspaces('admin'))::uuid[]));
revoke update on public.assistra_time_entries from authenticated;

create table public.assistra_custom_fields (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  field_type text not null default 'text' check (field_type in ('text', 'select', 'checkbox', 'date', 'number')),
  options text[],
  is_required boolean not null default false,
  position int not null default 0,
  created_at timestamptz not null default now(),
  unique (id, workspace_id)
);
create index on public.assistra_custom_fields (workspace_id, position);
select app.protect_workspace('public.assistra_custom_fields');

create table public.assistra_custom_field_values (
  workspace_id uuid not null,
  ticket_id uuid not null,
  field_id uuid not null,
  value text check (length(value) <= 10000),
  updated_at timestamptz not null default now(),
  primary key (ticket_id, field_id),
  foreign key (ticket_id, workspace_id) references public.assistra_tickets (id, workspace_id) on delete cascade,
  foreign key (field_id, workspace_id) references public.assistra_custom_fields (id, workspace_id) on delete cascade
);
create index on public.assistra_custom_field_values (field_id);
select app.touches('public.assistra_custom_field_values');
select app.protect_workspace('public.assistra_custom_field_values');

create table public.assistra_ticket_links (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  source_ticket_id uuid not null,
  target_ticket_id uuid not null,
  link_type text not null default 'related' check (link_type <> '' and length(link_type) <= 50),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (source_ticket_id, target_ticket_id, link_type),
  foreign key (source_ticket_id, workspace_id) references public.assistra_tickets (id, workspace_id) on delete cascade,
  foreign key (target_ticket_id, workspace_id) references public.assistra_tickets (id, workspace_id) on delete cascade
);
create index on public.assistra_ticket_links (target_ticket_id);
select app.protect_workspace('public.assistra_ticket_links');

create table public.assistra_csat_surveys (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  ticket_id uuid unique,
  rating int check (rating between 1 and 5),
  comment text check (length(comment) <= 5000),
  submitted_at timestamptz,
  contact_name text,
  letter_id uuid unique,
  created_at timestamptz not null default now(),
  foreign key (ticket_id, workspace_id) references public.assistra_tickets (id, workspace_id) on delete set null (ticket_id)
);
create index on public.assistra_csat_surveys (workspace_id, created_at desc, id);
select app.protect_workspace('public.assistra_csat_surveys');
select app.only_read('public.assistra_csat_surveys');

-- ---------------------------------------------------------------- what helps to answer

create table public.assistra_kb_categories (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  slug text not null,
  description text,
  icon text,
  position int not null default 0,
  created_at timestamptz not null default now(),
  unique (id, workspace_id)
);
create index on public.assistra_kb_categories (workspace_id, position);
select app.protect_workspace('public.assistra_kb_categories');

create table public.assistra_kb_articles (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  title text not null check (trim(title) <> '' and length(title) <= 300),
  slug text not null,
  -- As plain text, as a page, and as the editor keeps it.
  content text,
  content_html text,
  document jsonb,
  excerpt text check (length(excerpt) <= 1000),
  category_id uuid,
  status text not null default 'draft' check (status in ('draft', 'published')),
  visibility text not null default 'public' check (visibility in ('public', 'internal')),
  author_id uuid default auth.uid() references auth.users (id) on delete set null,
  tags text[] not null default '{}',
  published_at timestamptz,
  view_count int not null default 0,
  helpful_count int not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  foreign key (category_id, workspace_id) references public.assistra_kb_categories (id, workspace_id) on delete set null (category_id)
);
create index on public.assistra_kb_articles (workspace_id, updated_at desc, id);
create index on public.assistra_kb_articles (category_id);
select app.protect_workspace('public.assistra_kb_articles');
-- Readers count, not authors.
revoke insert, update on public.assistra_kb_articles from authenticated;
grant insert (id, workspace_id, title, slug, content, content_html, document, excerpt, category_id, status, visibility, author_id, tags, published_at)
  on public.assistra_kb_articles to authenticated;
grant update (title, slug, content, content_html, document, excerpt, category_id, status, visibility, tags, published_at)
  on public.assistra_kb_articles to authenticated;

create table public.assistra_canned_responses (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  title text not null check (trim(title) <> '' and length(title) <= 300),
  content text not null check (length(content) <= 100000),
  shortcut text,
  category text,
  tags text[] not null default '{}',
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  use_count int default 0,
  created_at timestamptz not null default now()
);
create index on public.assistra_canned_responses (workspace_id);
select app.protect_workspace('public.assistra_canned_responses');

create table public.assistra_macros (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  description text,
  icon text not null default 'zap',
  color text not null default 'violet',
  actions jsonb default '[]',
  is_shared boolean not null default true,
  created_by uuid default auth.uid() references auth.users (id) on delete cascade,
  use_count int not null default 0,
  created_at timestamptz not null default now()
);
create index on public.assistra_macros (workspace_id);
select app.protect_workspace('public.assistra_macros');
create policy own_or_shared on public.assistra_macros as restrictive to authenticated
  using (is_shared or created_by = (select auth.uid()));

create table public.assistra_tags (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (name = trim(name) and name <> '' and length(name) <= 100),
  color text not null default 'violet',
  description text,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (workspace_id, name)
);
select app.protect_workspace('public.assistra_tags');

create table public.assistra_ticket_templates (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  description text,
  color text not null default 'violet',
  icon text not null default 'file-text',
  subject_template text not null check (trim(subject_template) <> ''),
  body_template text not null default '',
  default_priority text not null default 'medium',
  default_channel text not null default 'phone',
  default_tags text[] not null default '{}',
  is_active boolean not null default true,
  usage_count int not null default 0,
  position int not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.assistra_ticket_templates (workspace_id, position);
select app.touches('public.assistra_ticket_templates');
select app.protect_workspace('public.assistra_ticket_templates');

create table public.assistra_saved_views (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  icon text not null default 'bookmark',
  color text not null default 'violet',
  filters jsonb not null default '{}',
  sort_by text not null default 'newest',
  is_shared boolean not null default false,
  is_pinned boolean not null default false,
  position int not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.assistra_saved_views (workspace_id, position);
select app.touches('public.assistra_saved_views');
select app.protect_workspace('public.assistra_saved_views');
create policy own_or_shared on public.assistra_saved_views as restrictive for select to authenticated
  using (is_shared or created_by = (select auth.uid()));
create policy own_to_change on public.assistra_saved_views as restrictive for update to authenticated
  using (created_by = (select auth.uid()));
create policy own_to_remove on public.assistra_saved_views as restrictive for delete to authenticated
  using (created_by = (select auth.uid()) or is_shared and workspace_id = any ((select app.my_workspaces('admin'))::uuid[]));

-- ---------------------------------------------------------------- what happens by itself

create table public.assistra_sla_policies (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  description text,
  priority text not null check (priority in ('low', 'medium', 'high', 'urgent', 'critical')),
  first_response_hours numeric check (first_response_hours between 0 and 100000),
  resolution_hours numeric check (resolution_hours between 0 and 100000),
  created_at timestamptz not null default now()
);
create index on public.assistra_sla_policies (workspace_id, created_at);
select app.protect_workspace('public.assistra_sla_policies', 'viewer', 'admin');

create table public.assistra_routing_rules (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  conditions jsonb not null default '{}',
  strategy text not null default 'round_robin',
  agent_ids uuid[] not null default '{}',
  max_open_tickets int check (max_open_tickets >= 0),
  last_assigned_index int not null default 0,
  is_active boolean not null default true,
  position int not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.assistra_routing_rules (workspace_id, position);
select app.touches('public.assistra_routing_rules');
select app.protect_workspace('public.assistra_routing_rules', 'viewer', 'admin');

create table public.assistra_automation_rules (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  description text,
  trigger_event text not null,
  conditions jsonb not null default '[]',
  actions jsonb not null default '[]',
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  position int not null default 0,
  is_enabled boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.assistra_automation_rules (workspace_id, position);
select app.touches('public.assistra_automation_rules');
select app.protect_workspace('public.assistra_automation_rules', 'viewer', 'admin');

-- A ticket that a rule acts on.
create table public.assistra_runs (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  ticket_id uuid not null,
  rule_id uuid references public.assistra_automation_rules (id) on delete set null,
  name text not null,
  -- As they were when it began.
  actions jsonb not null,
  tries int not null default 0,
  due_at timestamptz not null default now(),
  -- How many rules set each other off before it.
  round int not null default 0,
  status text not null default 'active' check (status in ('active', 'completed', 'failed')),
  error text,
  created_at timestamptz not null default now(),
  foreign key (ticket_id, workspace_id) references public.assistra_tickets (id, workspace_id) on delete cascade
);
create index on public.assistra_runs (ticket_id);
create index on public.assistra_runs (rule_id, created_at desc);
select app.protect_workspace('public.assistra_runs');
select app.only_read('public.assistra_runs');

create table public.assistra_notifications (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  user_id uuid not null references auth.users (id) on delete cascade,
  type text not null,
  title text not null,
  body text,
  link text,
  metadata jsonb not null default '{}',
  is_read boolean not null default false,
  created_at timestamptz not null default now()
);
create index on public.assistra_notifications (user_id, workspace_id, created_at desc);
create index on public.assistra_notifications (created_at);
select app.protect_personal('public.assistra_notifications');
revoke insert, update on public.assistra_notifications from authenticated;
grant update (is_read) on public.assistra_notifications to authenticated;

-- ---------------------------------------------------------------- pages by link

-- A form with the public articles, a customer's own ticket, or a survey.
create table public.assistra_outside_links (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  kind text not null check (kind in ('desk', 'ticket', 'survey')),
  ticket_id uuid,
  token text not null default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  is_active boolean not null default true,
  expires_at timestamptz,
  created_at timestamptz not null default now(),
  check ((kind = 'desk') = (ticket_id is null)),
  foreign key (ticket_id, workspace_id) references public.assistra_tickets (id, workspace_id) on delete cascade
);
create unique index on public.assistra_outside_links (ticket_id, kind);
create unique index on public.assistra_outside_links (workspace_id) where kind = 'desk';
select app.protect_workspace('public.assistra_outside_links', 'viewer', 'admin');
-- People pass on the way to the desk. The other links are their customers' own.
create policy only_the_desk on public.assistra_outside_links as restrictive to authenticated using (kind = 'desk');
revoke insert, update on public.assistra_outside_links from authenticated;
grant insert (workspace_id, kind) on public.assistra_outside_links to authenticated;
grant update (is_active) on public.assistra_outside_links to authenticated;
select app.open_outside('public.assistra_outside_links', 'support');

select app.announce('public.assistra_messages', 'public.assistra_agent_presence', 'public.assistra_notifications',
  'public.assistra_ticket_activity', 'public.assistra_scheduled_messages', 'public.assistra_ticket_watchers');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.assistra_write(
  p_ticket public.assistra_tickets, p_about text, p_text text, p_from_name text, p_is_automatic boolean, p_link text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := (select email from public.assistra_contacts where id = p_ticket.contact_id);
  v_mailbox constant text := (select address from public.assistra_mailboxes where workspace_id = p_ticket.workspace_id);
  v_link text := p_link;
  v_html text;
  v_plain text;
  v_fields jsonb;
begin
  if v_to is null then return null; end if;
  -- Whoever wrote to us first may be answered, however many they are.
  perform public.count_letter(v_to, auth.uid(), p_ticket.workspace_id, p_about, case when exists (
    select from public.assistra_messages where ticket_id = p_ticket.id and mail_id is not null) then 100000 end);

  if v_mailbox is null and v_link is null then
    v_link := app.assistra_link(p_ticket, 'ticket');
    p_text := p_text || E'\n\nTo answer, open:';
  end if;
  select string_agg(case when line ~ '\S' then format('{{l%s}}', n) else '' end, '<br>' order by n),
    string_agg(case when line ~ '\S' then format('{{l%s}}', n) else '' end, E'\n' order by n),
    jsonb_object_agg('l' || n, line)
  into v_html, v_plain, v_fields
  from regexp_split_to_table(p_text, '\r?\n') with ordinality l (line, n);
  if v_link is not null then
    v_html := v_html || format('<br><a href="{{suite_url}}/support/%1$s">{{suite_url}}/support/%1$s</a>', v_link);
    v_plain := v_plain || E'\n{{suite_url}}/support/' || v_link;
  end if;
  return app.send_letter('assistra', p_ticket.workspace_id, v_to, jsonb_build_object(
    'from_name', p_from_name, 'from_email', v_mailbox, 'is_automatic', p_is_automatic,
    'subject', '{{subject}}',
    'html', '<body><div style="font-family:Arial,sans-serif;font-size:14px;line-height:21px">' || v_html || '</div></body>',
    'plain', v_plain,
    'fields', v_fields || jsonb_build_object('subject', format('Re: %s [#%s]', regexp_replace(p_ticket.subject, '^(re:\s*)+', '', 'i'), p_ticket.ticket_number))
  ), (select mail_id from public.assistra_messages where ticket_id = p_ticket.id and mail_id is not null order by created_at desc limit 1));
end $$;

create or replace function app.assistra_link(p_ticket public.assistra_tickets, p_kind text) returns text
language sql security definer set search_path = '' as $$
  insert into public.assistra_outside_links (workspace_id, ticket_id, kind, expires_at)
  values (p_ticket.workspace_id, p_ticket.id, p_kind,
    case p_kind when 'survey' then now() + interval '1 month' else p_ticket.closed_at + interval '1 month' end)
  on conflict (ticket_id, kind) do update set is_active = true returning token
$$;

create or replace function app.assistra_send(p_message_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_ticket public.assistra_tickets;
  v public.assistra_messages;
  v_letter uuid;
begin
  select t.* into v_ticket from public.assistra_tickets t join public.assistra_messages m on m.ticket_id = t.id where m.id = p_message_id;
  select * into v from app.assistra_public_messages(v_ticket.id)
  where id = p_message_id and sender_type = 'agent'
    and coalesce(delivery, 'no_address') in ('no_address', 'failed', 'uncertain', 'dropped', 'bounced');
  if v.id is null then return; end if;
  v_letter := app.assistra_write(v_ticket, 'message ' || v.id, v.body, v.sender_name, v.is_automatic);
  update public.assistra_messages set letter_id = v_letter, former_letters = array_remove(former_letters || letter_id, null),
    delivery = case when v_letter is null then 'no_address' else 'waiting' end, delivery_error = null
  where id = v.id;
end $$;

create or replace function public.assistra_notify_customer(p_ticket_id uuid, p_message_id uuid default null) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  perform app.assistra_require((select workspace_id from public.assistra_tickets where id = p_ticket_id), 'editor');
  if not exists (select from public.assistra_tickets t join public.assistra_contacts c on c.id = t.contact_id
    where t.id = p_ticket_id and c.email is not null) then return 0; end if;
  -- Two who press at once send it once.
  perform from public.assistra_tickets where id = p_ticket_id for update;
  select count(*) into v_count from (
    select app.assistra_send(id) from app.assistra_public_messages(p_ticket_id)
    where case when p_message_id is null then delivery = 'no_address' else id = p_message_id end offset 0) sent;
  return v_count;
end $$;

select app.offer('public.assistra_notify_customer(uuid,uuid)', 'authenticated');

create or replace function app.assistra_ticket_of(p_letter_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select ticket_id from public.assistra_messages where letter_id = p_letter_id
  union all select ticket_id from public.assistra_messages where former_letters <> '{}' and former_letters @> array[p_letter_id]
  union all select ticket_id from public.assistra_csat_surveys where letter_id = p_letter_id
$$;

create or replace function app.assistra_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_message public.assistra_messages;
  v_ticket public.assistra_tickets;
begin
  for v in select e ->> 'event' as event, (e ->> 'id')::uuid as id, e from jsonb_array_elements(p_events) e loop
    select * into v_ticket from public.assistra_tickets where id = app.assistra_ticket_of(v.id);
    continue when v_ticket.id is null;
    if v.event = 'replied' then
      perform app.assistra_receive(v_ticket, v.e || jsonb_build_object('mail_id', v.e -> 'message_id', 'email', v.e -> 'from'));
    elsif v.event in ('sent', 'held', 'failed', 'uncertain', 'dropped', 'bounced') then
      update public.assistra_messages set delivery = v.event, delivery_error = left(v.e ->> 'error', 1000)
      where letter_id = v.id returning * into v_message;
      if v_message.id is not null and v.event in ('failed', 'uncertain', 'dropped', 'bounced') then
        perform app.assistra_tell(v_ticket, array[coalesce(v_message.sender_id, v_ticket.assignee_id)], 'failed',
          format('An answer in #%s did not arrive', v_ticket.ticket_number), v.e ->> 'error');
      end if;
    end if;
  end loop;
end $$;

create or replace function app.assistra_receive(p_ticket public.assistra_tickets, p_mail jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_contact public.assistra_contacts;
begin
  select * into v_contact from public.assistra_contacts where id = p_ticket.contact_id;
  insert into public.assistra_messages (workspace_id, ticket_id, body, earlier, sender_type, sender_name, sender_email, is_automatic, mail_id)
  values (p_ticket.workspace_id, p_ticket.id, left(coalesce(nullif(trim(p_mail ->> 'text', E' \r\n\t'), ''), '(no text)'), 100000),
    left(nullif(p_mail ->> 'earlier', ''), 100000), 'customer',
    left(coalesce(nullif(p_mail ->> 'name', ''), case when lower(p_mail ->> 'email') is distinct from lower(v_contact.email) then p_mail ->> 'email' end, v_contact.name), 300),
    left(coalesce(p_mail ->> 'email', v_contact.email), 320),
    coalesce((p_mail ->> 'is_automatic')::boolean, false), left(nullif(p_mail ->> 'mail_id', ''), 1000))
  on conflict (workspace_id, mail_id) where mail_id is not null do nothing returning id into v_id;
  insert into public.assistra_attachments (workspace_id, message_id, file_name, file_size, file_key)
  select p_ticket.workspace_id, v_id, left(f ->> 'name', 500), (f ->> 'size')::bigint, f ->> 'key'
  from jsonb_array_elements(app.list(p_mail -> 'files')) f where v_id is not null;
end $$;

create or replace function public.assistra_take_mail(p_mailbox_id uuid, p_validity text, p_uid bigint, p_mail jsonb default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_mailbox public.assistra_mailboxes;
  v_ticket public.assistra_tickets;
begin
  select * into v_mailbox from public.assistra_mailboxes where id = p_mailbox_id for update;
  if v_mailbox.id is null or v_mailbox.validity = p_validity and v_mailbox.last_uid >= p_uid then return; end if;
  update public.assistra_mailboxes set validity = p_validity, last_uid = p_uid where id = p_mailbox_id;
  if p_mail is null or exists (
    select from public.assistra_messages where workspace_id = v_mailbox.workspace_id and mail_id = p_mail ->> 'mail_id') then return; end if;
  select * into v_ticket from public.assistra_tickets
  where id = app.assistra_ticket_of(app.as_id(p_mail ->> 'letter_id')) and workspace_id = v_mailbox.workspace_id;
  if v_ticket.id is null then
    v_ticket := app.assistra_open_ticket(v_mailbox.workspace_id, jsonb_build_object(
      'subject', p_mail -> 'subject', 'description', p_mail -> 'text', 'channel', 'email', 'is_automatic', p_mail -> 'is_automatic',
      'contact', jsonb_build_object('email', p_mail -> 'email', 'name', p_mail -> 'name')));
  end if;
  perform app.assistra_receive(v_ticket, p_mail);
end $$;

select app.offer('public.assistra_take_mail(uuid,text,bigint,jsonb)', 'service_role');

create or replace function public.assistra_open_mailbox(p_mailbox_id uuid) returns public.assistra_mailboxes
language sql security definer set search_path = '' as $$
  select app.wake_work('assistra-mailbox', now() + interval '1 minute', jsonb_build_object('mailbox_id', id, 'lane', id))
  from public.assistra_mailboxes where id = p_mailbox_id;
  select * from public.assistra_mailboxes where id = p_mailbox_id
$$;

select app.offer('public.assistra_open_mailbox(uuid)', 'service_role');

create or replace function public.assistra_note_reading(p_mailbox_id uuid, p_has_more boolean, p_error text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_former public.assistra_mailboxes;
begin
  select * into v_former from public.assistra_mailboxes where id = p_mailbox_id for update;
  if v_former.id is null then return; end if;
  update public.assistra_mailboxes set error = left(p_error, 1000),
    read_at = case when p_error is null then now() else read_at end,
    failed_since = case when p_error is not null then coalesce(failed_since, now()) end
  where id = p_mailbox_id;
  if p_error is not null and v_former.failed_since < now() - interval '10 minutes' and v_former.failed_since > now() - interval '12 minutes' then
    insert into public.assistra_notifications (workspace_id, user_id, type, title, body)
    select workspace_id, user_id, 'failed', 'Mail from customers can’t be read', left(p_error, 500) from public.workspace_members
    where workspace_id = v_former.workspace_id and app.role_rank(role) >= app.role_rank('admin');
  end if;
  perform app.wake_work('assistra-mailbox', now() + case when p_has_more then interval '0' else interval '45 seconds' end,
    jsonb_build_object('mailbox_id', p_mailbox_id, 'lane', p_mailbox_id));
end $$;

select app.offer('public.assistra_note_reading(uuid,boolean,text)', 'service_role');

create or replace function public.assistra_save_mailbox(p_workspace_id uuid, p_mailbox jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  insert into public.assistra_mailboxes as m (workspace_id, address, host, port, username, password, validity, last_uid)
  select p_workspace_id, address, host, port, username, password, validity, last_uid
  from jsonb_populate_record(null::public.assistra_mailboxes, p_mailbox)
  on conflict (workspace_id) do update set
    address = excluded.address, host = excluded.host, port = excluded.port, username = excluded.username, password = excluded.password,
    error = null, failed_since = null,
    -- The same mailbox is read on from where it stands.
    validity = case when (m.host, m.username) = (excluded.host, excluded.username) then m.validity else excluded.validity end,
    last_uid = case when (m.host, m.username) = (excluded.host, excluded.username) then m.last_uid else excluded.last_uid end
  returning id into v_id;
  perform public.assistra_note_reading(v_id, true);
end $$;

select app.offer('public.assistra_save_mailbox(uuid,jsonb)', 'service_role');

create or replace function app.assistra_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable set search_path = '' as $$ select not p_write $$;

create or replace function app.assistra_sign() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.sender_id := auth.uid();
  if tg_table_name = 'assistra_messages' then
    if new.sender_type = 'customer' then
      select c.name, c.email into new.sender_name, new.sender_email
      from public.assistra_tickets t join public.assistra_contacts c on c.id = t.contact_id where t.id = new.ticket_id;
      return new;
    end if;
  end if;
  new.sender_name := app.assistra_signature(auth.uid());
  new.sender_email := (select email from auth.users where id = auth.uid());
  return new;
end $$;

create or replace function app.assistra_signature(p_user_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select coalesce((select nullif(trim(display_name), '') from public.profiles where user_id = p_user_id), 'Support')
$$;

create or replace function app.assistra_public_messages(p_ticket_id uuid) returns setof public.assistra_messages
language sql stable security definer set search_path = '' as $$
  select * from public.assistra_messages where ticket_id = p_ticket_id and not is_internal order by created_at, id
$$;

create or replace function public.assistra_conversation(p_ticket_id uuid, p_most int) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('sender_type', sender_type, 'sender_name', sender_name, 'body', body) order by created_at, id), '[]')
  from (select * from app.assistra_public_messages(p_ticket_id) order by created_at desc, id desc limit p_most) m
$$;

select app.offer('public.assistra_conversation(uuid,integer)', 'service_role');

create or replace function app.assistra_follow_message() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_ticket public.assistra_tickets;
  v_is_first boolean;
begin
  select * into v_ticket from public.assistra_tickets where id = new.ticket_id for update;
  v_is_first := v_ticket.created_at = now();
  if new.is_internal then
    perform app.assistra_log(v_ticket, 'note');
    perform app.assistra_tell(v_ticket, array[v_ticket.assignee_id], 'note',
      format('%s wrote a note in #%s', coalesce(new.sender_name, 'A rule'), v_ticket.ticket_number), v_ticket.subject);
    perform app.assistra_tell_watchers(v_ticket, 'note', format('A note was written in #%s', v_ticket.ticket_number), v_ticket.assignee_id);
  elsif new.sender_type = 'customer' then
    -- Machines open nothing again, and nobody has to answer them.
    if new.is_automatic or v_is_first then return null; end if;
    update public.assistra_tickets set
      status = case when status = 'new' then status else 'open' end,
      waiting_since = coalesce(waiting_since, now()), snoozed_until = null
    where id = v_ticket.id returning * into v_ticket;
    perform app.assistra_tell(v_ticket, array[v_ticket.assignee_id], 'reply',
      format('%s answered in #%s', coalesce(new.sender_name, 'The customer'), v_ticket.ticket_number), v_ticket.subject);
    perform app.assistra_tell_watchers(v_ticket, 'reply', format('The customer answered in #%s', v_ticket.ticket_number), v_ticket.assignee_id);
    perform app.assistra_start_rules(v_ticket, 'customer_replied');
  else
    perform app.assistra_send(new.id);
    -- Only a person's answer is one.
    if new.is_automatic then return null; end if;
    update public.assistra_tickets set
      status = case when status = 'new' then 'open' else status end,
      first_response_at = coalesce(first_response_at, now()), waiting_since = null
    where id = v_ticket.id;
    perform app.assistra_tell_watchers(v_ticket, 'answer', format('%s answered the customer in #%s', new.sender_name, v_ticket.ticket_number));
    perform app.assistra_start_rules(v_ticket, 'agent_replied');
  end if;
  return null;
end $$;

create or replace function app.assistra_texts(p_value jsonb) returns text[] language sql immutable set search_path = '' as $$
  select array(select trim(value) from jsonb_array_elements_text(
    case jsonb_typeof(p_value) when 'array' then p_value when 'string' then jsonb_build_array(p_value) else '[]' end) value
    where trim(value) <> '')
$$;

create or replace function app.assistra_fill(p_text text, p_ticket public.assistra_tickets, p_author uuid) returns text
language sql stable security definer set search_path = '' as $$
  select replace(replace(replace(p_text,
    '{{customer}}', coalesce((select name from public.assistra_contacts where id = p_ticket.contact_id), 'customer')),
    '{{ticket}}', '#' || p_ticket.ticket_number),
    '{{agent}}', app.assistra_signature(p_author))
$$;

create or replace function app.assistra_act(p_ticket_id uuid, p_actions jsonb, p_author uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  v_ticket public.assistra_tickets;
  v_value text;
  v_texts text[];
begin
  for v in select * from jsonb_array_elements(app.list(p_actions)) loop
    select * into v_ticket from public.assistra_tickets where id = p_ticket_id for update;
    v_value := v ->> 'value';
    v_texts := app.assistra_texts(v -> 'value');
    case v ->> 'type'
      when 'reply', 'note' then
        if trim(coalesce(v_value, '')) <> '' then
          insert into public.assistra_messages (workspace_id, ticket_id, body, sender_id, sender_name, sender_email, is_internal, is_automatic)
          values (v_ticket.workspace_id, p_ticket_id, app.assistra_fill(v_value, v_ticket, p_author), p_author,
            case when p_author is null then (select name from public.workspaces where id = v_ticket.workspace_id) else app.assistra_signature(p_author) end,
            (select email from auth.users where id = p_author), v ->> 'type' = 'note', p_author is null);
        end if;
      when 'status' then
        update public.assistra_tickets set status = v_value where id = p_ticket_id and status <> v_value;
      when 'priority' then
        update public.assistra_tickets set priority = v_value where id = p_ticket_id and priority <> v_value;
      when 'assign' then
        update public.assistra_tickets set assignee_id = case when v_value = 'me' then p_author else app.as_id(v_value) end
        where id = p_ticket_id and (v_value <> 'me' or p_author is not null);
      when 'add_tags' then
        update public.assistra_tickets set tags = tags || array(select distinct t from unnest(v_texts) t where t <> all (tags))
        where id = p_ticket_id and not tags @> v_texts;
      when 'remove_tags' then
        update public.assistra_tickets set tags = array(select t from unnest(tags) with ordinality o (t, n) where t <> all (v_texts) order by n)
        where id = p_ticket_id and tags && v_texts;
      else null;
    end case;
  end loop;
end $$;

create or replace function public.assistra_run_macro(p_macro_id uuid, p_ticket_ids uuid[], p_press uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.assistra_macros;
begin
  select * into v from public.assistra_macros where id = p_macro_id and (is_shared or created_by = auth.uid());
  perform app.assistra_require(v.workspace_id, 'editor');
  if app.begin_change(p_press, auth.uid()) is not null then return; end if;
  perform app.assistra_act(id, v.actions, auth.uid()) from public.assistra_tickets where id = any (p_ticket_ids) and workspace_id = v.workspace_id order by id;
  update public.assistra_macros set use_count = use_count + 1 where id = v.id;
  perform app.end_change(p_press, '{}');
end $$;

select app.offer('public.assistra_run_macro(uuid,uuid[],uuid)', 'authenticated');

create or replace function public.assistra_count_use(p_table text, p_id uuid) returns void
language plpgsql set search_path = '' as $$
begin
  if p_table = 'assistra_ticket_templates' then
    update public.assistra_ticket_templates set usage_count = usage_count + 1 where id = p_id;
  elsif p_table = 'assistra_macros' then
    update public.assistra_macros set use_count = use_count + 1 where id = p_id;
  else
    update public.assistra_canned_responses set use_count = coalesce(use_count, 0) + 1 where id = p_id;
  end if;
end $$;

select app.offer('public.assistra_count_use(text,uuid)', 'authenticated');

create or replace function app.assistra_withdraw() returns trigger language plpgsql set search_path = '' as $$
begin
  new.cancelled_at := now();
  return new;
end $$;

create or replace function app.assistra_tell(p_ticket public.assistra_tickets, p_users uuid[], p_type text, p_title text, p_body text default null)
returns void language sql security definer set search_path = '' as $$
  insert into public.assistra_notifications (workspace_id, user_id, type, title, body, link)
  select p_ticket.workspace_id, m.user_id, p_type, left(p_title, 500), left(p_body, 500), p_ticket.id::text
  from public.workspace_members m
  where m.workspace_id = p_ticket.workspace_id and m.user_id = any (p_users) and m.user_id is distinct from auth.uid()
$$;

create or replace function app.assistra_tell_watchers(p_ticket public.assistra_tickets, p_type text, p_title text, p_but uuid default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_users uuid[];
begin
  with told as (
    update public.assistra_ticket_watchers
    set news = news + 1, mail_due_at = coalesce(mail_due_at, now() + interval '5 minutes')
    where ticket_id = p_ticket.id and user_id is distinct from auth.uid() and user_id is distinct from p_but
    returning user_id
  )
  select array_agg(user_id) into v_users from told;
  if v_users is null then return; end if;
  perform app.assistra_tell(p_ticket, v_users, p_type, p_title, p_ticket.subject);
  perform app.wake_work('assistra-pass', now() + interval '5 minutes');
end $$;

create or replace function public.assistra_outside_page(p_link_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('kind', l.kind, 'company', w.name) || case l.kind
    when 'desk' then jsonb_build_object('articles', (
      select coalesce(jsonb_agg(jsonb_build_object('id', a.id, 'title', a.title, 'excerpt', a.excerpt, 'category', c.name, 'words', left(a.content, 300))
        order by c.position nulls last, a.title), '[]')
      from (select * from public.assistra_kb_articles
        where workspace_id = l.workspace_id and status = 'published' and visibility = 'public' order by view_count desc limit 500) a
      left join public.assistra_kb_categories c on c.id = a.category_id))
    when 'survey' then jsonb_build_object('subject', t.subject, 'rating', (select rating from public.assistra_csat_surveys where ticket_id = t.id))
    else jsonb_build_object('subject', t.subject, 'number', t.ticket_number, 'status', t.status, 'messages', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'body', body, 'name', sender_name, 'is_own', sender_type = 'customer', 'at', created_at)
        order by created_at, id), '[]')
      from app.assistra_public_messages(t.id)))
  end
  from public.assistra_outside_links l join public.workspaces w on w.id = l.workspace_id
  left join public.assistra_tickets t on t.id = l.ticket_id where l.id = p_link_id
$$;

select app.offer('public.assistra_outside_page(uuid)', 'service_role');

create or replace function public.assistra_read_article(p_link_id uuid, p_article_id uuid, p_reader text, p_is_helpful boolean) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_kb_articles;
  v_is_new boolean;
begin
  select a.* into v from public.assistra_kb_articles a join public.assistra_outside_links l on l.workspace_id = a.workspace_id
  where a.id = p_article_id and l.id = p_link_id and l.kind = 'desk' and a.status = 'published' and a.visibility = 'public';
  if v.id is null then return null; end if;
  delete from public.outside_tries where link_id = p_link_id and purpose like 'article %' and last_at < now() - interval '1 day';
  v_is_new := public.count_outside_try(p_link_id, format('article %s %s %s', p_article_id, p_is_helpful, p_reader), 1);
  if v_is_new then
    perform set_config('app.is_quiet', 'on', true);
    update public.assistra_kb_articles
    set view_count = view_count + (not p_is_helpful)::int, helpful_count = helpful_count + p_is_helpful::int where id = v.id;
    perform set_config('app.is_quiet', '', true);
  end if;
  return jsonb_build_object('id', v.id, 'title', v.title, 'document', v.document, 'content', v.content);
end $$;

select app.offer('public.assistra_read_article(uuid,uuid,text,boolean)', 'service_role');

create or replace function app.assistra_touch_article() returns trigger language plpgsql set search_path = '' as $$
begin
  if not app.assistra_is_quiet() then new.updated_at := now(); end if;
  return new;
end $$;

create or replace function public.assistra_take_form(p_link_id uuid, p_form jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_outside_links;
  v_ticket public.assistra_tickets;
begin
  select * into v from public.assistra_outside_links where id = p_link_id and kind in ('desk', 'ticket');
  if v.kind = 'ticket' then
    select * into v_ticket from public.assistra_tickets where id = v.ticket_id;
    perform app.assistra_receive(v_ticket, jsonb_build_object('text', p_form -> 'text'));
  elsif v.kind = 'desk' then
    v_ticket := app.assistra_open_ticket(v.workspace_id, jsonb_build_object(
      'subject', p_form -> 'subject', 'description', p_form -> 'text', 'channel', 'form',
      'contact', jsonb_build_object('email', p_form -> 'email', 'name', p_form -> 'name')));
    perform app.assistra_receive(v_ticket, p_form - 'mail_id' - 'files' - 'earlier' - 'is_automatic');
  end if;
end $$;

select app.offer('public.assistra_take_form(uuid,jsonb)', 'service_role');

create or replace function public.assistra_rate(p_link_id uuid, p_rating int, p_comment text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_ticket_id constant uuid := (select ticket_id from public.assistra_outside_links where id = p_link_id and kind = 'survey');
begin
  update public.assistra_csat_surveys set rating = p_rating, comment = nullif(trim(p_comment), ''), submitted_at = now() where ticket_id = v_ticket_id;
  update public.assistra_tickets set satisfaction_rating = p_rating where id = v_ticket_id;
end $$;

select app.offer('public.assistra_rate(uuid,integer,text)', 'service_role');

create or replace function public.assistra_report(p_workspace_id uuid, p_from timestamptz, p_to timestamptz, p_zone text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.assistra_require(p_workspace_id, 'viewer');
  return (
    with ticket as materialized (
      select t.status, t.priority, t.channel, t.created_at, t.resolved_at, t.satisfaction_rating,
        extract(epoch from t.resolved_at - t.created_at) / 3600 as hours,
        extract(epoch from t.first_response_at - t.created_at) / 3600 as first_hours,
        (t.first_response_missed_at is not null or t.resolution_missed_at is not null)::int as missed,
        coalesce(m.user_id::text, 'unassigned') as assignee_id
      from public.assistra_tickets t
      left join public.workspace_members m on m.workspace_id = t.workspace_id and m.user_id = t.assignee_id
      where t.workspace_id = p_workspace_id and t.created_at >= p_from and t.created_at < p_to
    ), agent as (
      select assignee_id, count(*) as tickets, count(resolved_at) as resolved, round(avg(hours), 1) as hours,
        round(avg(satisfaction_rating), 1) as satisfaction, sum(missed) as missed
      from ticket group by 1
    )
    select jsonb_build_object(
      'total', count(*), 'resolved', count(resolved_at), 'breaches', coalesce(sum(missed), 0),
      'avgFirstResponseHours', round(avg(first_hours), 1), 'avgResolutionHours', round(avg(hours), 1),
      'avgSatisfaction', round(avg(satisfaction_rating), 1),
      'waiting', (select count(*) from public.assistra_tickets
        where workspace_id = p_workspace_id and waiting_since is not null and status <> 'closed'),
      'agents', (select coalesce(jsonb_agg(jsonb_build_object('assignee_id', assignee_id, 'ticketCount', tickets, 'resolvedCount', resolved,
        'avgResolutionHours', hours, 'avgSatisfaction', satisfaction, 'slaBreachCount', missed) order by tickets desc, assignee_id), '[]') from agent),
      'days', (select coalesce(jsonb_agg(jsonb_build_object('day', day, 'created', n) order by day), '[]')
        from (select (created_at at time zone p_zone)::date as day, count(*) as n from ticket group by 1) d),
      'priorities', (select coalesce(jsonb_object_agg(priority, n), '{}') from (select priority, count(*) as n from ticket group by 1) p),
      'channels', (select coalesce(jsonb_object_agg(channel, n), '{}') from (select channel, count(*) as n from ticket group by 1) c))
    from ticket);
end $$;

select app.offer('public.assistra_report(uuid,timestamp with time zone,timestamp with time zone,text)', 'authenticated');

create or replace function public.assistra_csat_metrics(p_workspace_id uuid, p_zone text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.assistra_require(p_workspace_id, 'viewer');
  return (
    with survey as materialized (
      select id, rating, comment, submitted_at, contact_name, created_at,
        (submitted_at at time zone p_zone)::date - extract(dow from submitted_at at time zone p_zone)::int as week
      from public.assistra_csat_surveys where workspace_id = p_workspace_id
    )
    select jsonb_build_object(
      'totalSurveys', count(*), 'totalResponses', count(rating),
      'responseRate', coalesce(round(count(rating) * 100.0 / nullif(count(*), 0)), 0),
      'avgRating', round(avg(rating), 1),
      'npsScore', floor((count(*) filter (where rating >= 4) - count(*) filter (where rating <= 2)) * 100.0 / nullif(count(rating), 0) + 0.5),
      'ratingDistribution', (select jsonb_agg(jsonb_build_object('rating', r, 'count', (select count(*) from survey where rating = r)) order by r)
        from generate_series(1, 5) r),
      'recentFeedback', (select coalesce(jsonb_agg(jsonb_build_object('rating', rating, 'comment', comment, 'submitted_at', submitted_at,
          'contact_name', contact_name) order by created_at desc, id), '[]')
        from (select * from survey where rating is not null and comment <> '' order by created_at desc, id limit 10) f),
      'trendByWeek', (select coalesce(jsonb_agg(jsonb_build_object('week', week, 'avgRating', average, 'count', n) order by week), '[]')
        from (select week, round(avg(rating), 1) as average, count(*) as n from survey where rating is not null group by 1 order by 1 desc limit 12) w))
    from survey);
end $$;

select app.offer('public.assistra_csat_metrics(uuid,text)', 'authenticated');

create or replace function app.assistra_route(
  p_workspace_id uuid, p_channel text, p_priority text, p_tags text[], p_open jsonb default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_routing_rules;
  v_present constant uuid[] := app.assistra_agents(p_workspace_id);
  v_agent uuid;
begin
  for v in
    select r.* from public.assistra_routing_rules r,
      lateral (select app.list(conditions -> 'channel') as channels, app.list(conditions -> 'priority') as priorities, app.list(conditions -> 'tags') as tags) c
    where workspace_id = p_workspace_id and is_active and agent_ids && v_present
      and (p_channel is null or channels = '[]' or channels ? p_channel)
      and (p_priority is null or priorities = '[]' or priorities ? p_priority)
      and (p_tags is null or tags = '[]' or tags ?| p_tags)
    order by position, created_at, id
  loop
    if v.strategy = 'least_busy' then
      select a.id into v_agent
      from unnest(v.agent_ids) with ordinality a (id, n), lateral (
        select case when p_open is not null then coalesce((p_open ->> a.id::text)::int, 0)
          else (select count(*) from public.assistra_tickets
            where assignee_id = a.id and workspace_id = p_workspace_id and status not in ('resolved', 'closed')) end as load) l
      where a.id = any (v_present) and (coalesce(v.max_open_tickets, 0) = 0 or load < v.max_open_tickets)
      order by load, n limit 1;
    else
      -- In one statement, so that two tickets at the same moment go to two people.
      update public.assistra_routing_rules r set last_assigned_index = (
        select (r.last_assigned_index + step) % cardinality(r.agent_ids) from generate_series(1, cardinality(r.agent_ids)) step
        where r.agent_ids[(r.last_assigned_index + step) % cardinality(r.agent_ids) + 1] = any (v_present)
        order by step limit 1)
      where id = v.id returning agent_ids[last_assigned_index + 1] into v_agent;
    end if;
    if v_agent is not null then return v_agent; end if;
  end loop;
  return null;
end $$;

create or replace function public.assistra_route_ticket(p_workspace_id uuid, p_ticket jsonb, p_open_counts jsonb default '{}') returns uuid
language plpgsql security definer set search_path = '' as $$
begin
  perform app.assistra_require(p_workspace_id, 'editor');
  return app.assistra_route(p_workspace_id, p_ticket ->> 'channel', p_ticket ->> 'priority',
    case when jsonb_typeof(p_ticket -> 'tags') = 'array' then array(select jsonb_array_elements_text(p_ticket -> 'tags')) end, p_open_counts);
end $$;

select app.offer('public.assistra_route_ticket(uuid,jsonb,jsonb)', 'authenticated');

create or replace function app.assistra_start_rules(p_ticket public.assistra_tickets, p_event text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_automation_rules;
  v_holds boolean;
  v_id uuid;
  -- Rules that set each other off come to rest.
  v_round constant int := coalesce(nullif(current_setting('app.round', true), '')::int + 1, 0);
begin
  if v_round > 5 then return; end if;
  for v in
    select * from public.assistra_automation_rules
    where workspace_id = p_ticket.workspace_id and trigger_event = p_event and is_enabled order by position, id
  loop
    begin
      execute format('select exists (select from public.assistra_tickets r where id = $1 and %s)',
        app.filter_sql('public.assistra_tickets', jsonb_build_object('conditions', app.list(v.conditions)))) into v_holds using p_ticket.id;
    exception when others then
      -- A rule's fault must not keep a customer's mail from coming in.
      raise warning 'The conditions of the rule % can''t be asked: %', v.id, sqlerrm;
      v_holds := false;
    end;
    continue when not v_holds;
    insert into public.assistra_runs (workspace_id, ticket_id, rule_id, name, actions, round)
    values (p_ticket.workspace_id, p_ticket.id, v.id, v.name, app.list(v.actions), v_round) returning id into v_id;
    perform public.schedule_work('assistra-run', jsonb_build_object('run_id', v_id, 'lane', p_ticket.id));
  end loop;
end $$;

create or replace function public.assistra_settle_run(p_run_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.assistra_runs;
begin
  select * into v from public.assistra_runs where id = p_run_id and status = 'active' for update;
  if v.id is null then return; end if;
  perform set_config('app.round', v.round::text, true), set_config('app.assistra_actor', v.name, true);
  begin
    perform app.assistra_act(v.ticket_id, v.actions, null);
    update public.assistra_runs set status = 'completed' where id = v.id;
  exception
    when sqlstate 'PT429' then
      -- This address got several letters already: a machine may be answering.
      update public.assistra_runs set status = 'failed', error = sqlerrm where id = v.id;
    when others then
      update public.assistra_runs set status = 'failed', error = sqlerrm where id = v.id;
      insert into public.assistra_notifications (workspace_id, user_id, type, title, body, link)
      select v.workspace_id, user_id, 'failed', format('The rule “%s” stopped', v.name), left(sqlerrm, 500), v.ticket_id from public.workspace_members
      where workspace_id = v.workspace_id and app.role_rank(role) >= app.role_rank('admin');
  end;
  perform set_config('app.round', '', true), set_config('app.assistra_actor', '', true);
end $$;

select app.offer('public.assistra_settle_run(uuid)', 'service_role');

create or replace function public.assistra_pass() returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_ticket public.assistra_tickets;
  v_letter uuid;
begin
  for v in
    with missed as (
      select id, coalesce(first_response_at is null and first_response_missed_at is null and first_response_due <= now(), false) as is_first
      from public.assistra_tickets
      where paused_at is null and (
        first_response_at is null and first_response_missed_at is null and first_response_due <= now()
        or resolution_missed_at is null and resolution_due <= now())
      order by id limit 300 for update skip locked
    )
    update public.assistra_tickets t set
      first_response_missed_at = case when is_first then now() else first_response_missed_at end,
      resolution_missed_at = case when resolution_missed_at is null and resolution_due <= now() then now() else resolution_missed_at end
    from missed where t.id = missed.id returning t.id, is_first
  loop
    select * into v_ticket from public.assistra_tickets where id = v.id;
    perform app.assistra_log(v_ticket, case when v.is_first then 'first_response_missed' else 'resolution_missed' end);
    perform app.assistra_tell(v_ticket,
      case when v_ticket.assignee_id = any (app.assistra_agents(v_ticket.workspace_id)) then array[v_ticket.assignee_id] else app.assistra_agents(v_ticket.workspace_id) end,
      'deadline_missed', format('#%s waits too long', v_ticket.ticket_number), v_ticket.subject);
    perform app.assistra_start_rules(v_ticket, 'deadline_missed');
  end loop;

  for v in
    select * from public.assistra_scheduled_messages where status = 'pending' and coalesce(retry_at, scheduled_for) <= now()
    order by coalesce(retry_at, scheduled_for) limit 300 for update skip locked
  loop
    begin
      if v.sender_id is null or v.sender_id <> all (app.assistra_agents(v.workspace_id)) then
        raise exception 'Whoever wrote this may not answer customers any more.' using errcode = '42501';
      end if;
      insert into public.assistra_messages (workspace_id, ticket_id, body, sender_id, sender_name, sender_email, is_internal)
      values (v.workspace_id, v.ticket_id, v.body, v.sender_id, v.sender_name, v.sender_email, v.is_internal);
      update public.assistra_scheduled_messages set status = 'sent', error = null where id = v.id;
    exception
      when sqlstate 'PT429' then
        update public.assistra_scheduled_messages set retry_at = now() + interval '1 hour', error = sqlerrm where id = v.id;
      when others then
        update public.assistra_scheduled_messages set status = 'failed', error = sqlerrm where id = v.id;
        select * into v_ticket from public.assistra_tickets where id = v.ticket_id;
        perform app.assistra_tell(v_ticket, array[v.sender_id, v_ticket.assignee_id], 'failed',
          format('A scheduled answer in #%s was not sent', v_ticket.ticket_number), sqlerrm);
    end;
  end loop;

  -- What was solved a month ago is over: it leaves everybody's list. An answer opens it again.
  update public.assistra_tickets set status = 'closed' where id in (
    select id from public.assistra_tickets where status = 'resolved' and resolved_at <= now() - interval '30 days'
    order by resolved_at limit 300 for update skip locked);

  for v_ticket in select * from public.assistra_tickets where survey_due_at <= now() order by survey_due_at limit 100 for update skip locked loop
    begin
      v_letter := app.assistra_write(v_ticket, 'survey ' || v_ticket.id,
        format(E'How content are you with our help on “%s”?\n\nOne press is enough:', v_ticket.subject),
        (select name from public.workspaces where id = v_ticket.workspace_id), true, app.assistra_link(v_ticket, 'survey'));
      insert into public.assistra_csat_surveys (workspace_id, ticket_id, contact_name, letter_id)
      select v_ticket.workspace_id, v_ticket.id, (select name from public.assistra_contacts where id = v_ticket.contact_id), v_letter
      where v_letter is not null on conflict (ticket_id) do nothing;
      update public.assistra_tickets set survey_due_at = null where id = v_ticket.id;
    exception when others then
      -- Nobody waits for a survey.
      update public.assistra_tickets set survey_due_at = case when sqlstate = 'PT429' then now() + interval '1 hour' end where id = v_ticket.id;
    end;
  end loop;

  for v in
    select w.id, w.news, w.ticket_id, u.email, m.user_id is not null as is_member
    from public.assistra_ticket_watchers w join auth.users u on u.id = w.user_id
    left join public.workspace_members m on m.user_id = w.user_id and m.workspace_id = w.workspace_id
    where mail_due_at <= now() order by mail_due_at limit 100 for update of w skip locked
  loop
    begin
      select * into v_ticket from public.assistra_tickets where id = v.ticket_id;
      if v.is_member then
        -- What was written stays here: a mail could be passed on.
        perform app.send_letter('assistra', v_ticket.workspace_id, v.email, jsonb_build_object(
          'is_automatic', true, 'subject', '{{subject}}',
          'fields', jsonb_build_object('subject', format('#%s %s', v_ticket.ticket_number, v_ticket.subject)),
          'html', format('<body><p>There is news in ticket #%s, which you watch (%s).</p><p><a href="{{suite_url}}/assistra/tickets/%s">Open the ticket</a></p></body>',
            v_ticket.ticket_number, v.news, v.ticket_id)));
      end if;
      update public.assistra_ticket_watchers set news = 0, mail_due_at = null where id = v.id;
    exception when others then
      update public.assistra_ticket_watchers set mail_due_at = now() + interval '1 hour' where id = v.id;
    end;
  end loop;

  delete from public.assistra_notifications where id in (
    select id from public.assistra_notifications where created_at < now() - interval '90 days' limit 1000);
  perform app.wake_work('assistra-pass', (
    select greatest(min(at), now() + interval '10 seconds') from (
      select min(first_response_due) as at from public.assistra_tickets
      where first_response_at is null and first_response_missed_at is null and paused_at is null
      union all select min(resolution_due) from public.assistra_tickets where resolution_missed_at is null and paused_at is null
      union all select min(coalesce(retry_at, scheduled_for)) from public.assistra_scheduled_messages where status = 'pending'
      union all select min(resolved_at) + interval '30 days' from public.assistra_tickets where status = 'resolved'
      union all select min(survey_due_at) from public.assistra_tickets where survey_due_at is not null
      union all select min(mail_due_at) from public.assistra_ticket_watchers where mail_due_at is not null) next));
end $$;

select app.offer('public.assistra_pass()', 'service_role');

create or replace function app.assistra_plan_message() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.wake_work('assistra-pass', new.scheduled_for);
  return null;
end $$;

create or replace function app.assistra_replace_tag(p_workspace_id uuid, p_from text, p_to text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform set_config('app.is_quiet', 'on', true);
  update public.assistra_tickets
  set tags = case when p_to = any (tags) then array_remove(tags, p_from) else array_remove(tags, p_from) || p_to end
  where workspace_id = p_workspace_id and p_from = any (tags);
  perform set_config('app.is_quiet', '', true);
end $$;

create or replace function public.assistra_merge_tag(p_source_id uuid, p_target_name text) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.assistra_tags;
begin
  select * into v from public.assistra_tags where id = p_source_id for update;
  perform app.assistra_require(v.workspace_id, 'editor');
  if trim(p_target_name) in (v.name, '') then
    raise exception 'A tag can’t be merged into itself.' using errcode = 'PT422';
  end if;
  perform app.assistra_replace_tag(v.workspace_id, v.name, trim(p_target_name));
  delete from public.assistra_tags where id = v.id;
end $$;

select app.offer('public.assistra_merge_tag(uuid,text)', 'authenticated');

create or replace function public.assistra_rename_tag(p_id uuid, p_name text) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.assistra_tags;
begin
  select * into v from public.assistra_tags where id = p_id for update;
  perform app.assistra_require(v.workspace_id, 'editor');
  if trim(p_name) = v.name then return; end if;
  if exists (select from public.assistra_tags where workspace_id = v.workspace_id and name = trim(p_name)) then
    raise exception 'There is a tag of this name already. Merge the two instead.' using errcode = 'PT409';
  end if;
  update public.assistra_tags set name = trim(p_name) where id = p_id;
  perform app.assistra_replace_tag(v.workspace_id, v.name, trim(p_name));
end $$;

select app.offer('public.assistra_rename_tag(uuid,text)', 'authenticated');

create or replace function app.assistra_require(p_workspace_id uuid, p_role text) returns void
language plpgsql stable set search_path = '' as $$
begin
  if p_workspace_id is null or not p_workspace_id = any (app.my_workspaces(p_role)) then
    raise exception 'Your role in this workspace doesn’t allow this.' using errcode = '42501';
  end if;
end $$;

create or replace function app.assistra_agents(p_workspace_id uuid) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(user_id), '{}') from public.workspace_members
  where workspace_id = p_workspace_id and app.role_rank(role) >= app.role_rank('editor')
$$;

create or replace function app.assistra_log(
  p_ticket public.assistra_tickets, p_type text, p_old text default null, p_new text default null, p_actor text default null
) returns void language sql security definer set search_path = '' as $$
  insert into public.assistra_ticket_activity (workspace_id, ticket_id, actor_id, actor_name, activity_type, old_value, new_value)
  select p_ticket.workspace_id, p_ticket.id, auth.uid(),
    case when auth.uid() is not null then app.person_label(auth.uid())
      else coalesce(p_actor, nullif(current_setting('app.assistra_actor', true), '')) end,
    p_type, p_old, p_new
$$;

create or replace function app.assistra_is_quiet() returns boolean language sql stable set search_path = '' as $$
  select coalesce(current_setting('app.is_quiet', true), '') = 'on'
$$;

create or replace function app.assistra_complete_ticket() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_stands constant boolean := new.status not in ('new', 'open');
  v_is_over constant boolean := new.status in ('resolved', 'closed');
  v_policy public.assistra_sla_policies;
begin
  if app.assistra_is_quiet() then return new; end if;
  new.updated_at := now();
  new.updated_by := auth.uid();
  if new.assignee_id is not null and (tg_op = 'INSERT' or new.assignee_id is distinct from old.assignee_id)
    and new.assignee_id <> all (app.assistra_agents(new.workspace_id))
  then
    raise exception 'Only people who may answer customers can have tickets.' using errcode = 'PT422';
  end if;

  if v_stands and new.paused_at is null then
    new.paused_at := now();
  elsif not v_stands and new.paused_at is not null then
    new.paused_for := new.paused_for + (now() - new.paused_at);
    new.paused_at := null;
  end if;
  new.resolved_at := case when v_is_over then coalesce(new.resolved_at, now()) end;
  new.closed_at := case when new.status = 'closed' then coalesce(new.closed_at, now()) end;
  if v_is_over then new.waiting_since := null; end if;

  if tg_op = 'INSERT' or new.priority <> old.priority or new.paused_for <> old.paused_for then
    select * into v_policy from public.assistra_sla_policies
    where workspace_id = new.workspace_id and priority = new.priority order by created_at, id limit 1;
    new.first_response_due := new.created_at + new.paused_for + v_policy.first_response_hours::float8 * interval '1 hour';
    new.resolution_due := new.created_at + new.paused_for + v_policy.resolution_hours::float8 * interval '1 hour';
  end if;

  if tg_op = 'INSERT' then return new; end if;
  if not v_is_over then
    new.survey_due_at := null;
  elsif old.status not in ('resolved', 'closed') then
    -- An hour later, for somebody may open it again.
    select now() + interval '1 hour' into new.survey_due_at
    from public.assistra_settings s join public.assistra_contacts c on c.id = new.contact_id
    where s.workspace_id = new.workspace_id and s.has_surveys and c.email is not null
      -- Only machines wrote: nobody is there to ask.
      and (new.created_by is not null or exists (
        select from public.assistra_messages where ticket_id = new.id and sender_type = 'customer' and not is_automatic))
      and not exists (select from public.assistra_csat_surveys where ticket_id = new.id);
  end if;
  return new;
end $$;

create or replace function app.assistra_follow_ticket() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.paused_at is null then
    perform app.wake_work('assistra-pass', least(
      case when new.first_response_at is null and new.first_response_missed_at is null then new.first_response_due end,
      case when new.resolution_missed_at is null then new.resolution_due end));
  end if;
  perform app.wake_work('assistra-pass', coalesce(new.survey_due_at, case when new.status = 'resolved' then new.resolved_at + interval '30 days' end));
  if tg_op = 'INSERT' or app.assistra_is_quiet() then return null; end if;

  if new.status <> old.status then
    perform app.assistra_log(new, case
      when new.status = 'resolved' then 'resolved'
      when old.status in ('resolved', 'closed') and new.status in ('new', 'open') then 'reopened'
      else 'status_change' end, old.status, new.status);
    update public.assistra_outside_links set expires_at = new.closed_at + interval '1 month'
    where ticket_id = new.id and kind = 'ticket';
    perform app.assistra_tell_watchers(new, 'status_change', format('Ticket #%s is %s', new.ticket_number, replace(new.status, '_', ' ')));
    perform app.assistra_start_rules(new, 'status_changed');
  end if;
  if new.priority <> old.priority then
    perform app.assistra_log(new, 'priority_change', old.priority, new.priority);
    perform app.assistra_start_rules(new, 'priority_changed');
  end if;
  if new.assignee_id is distinct from old.assignee_id then
    perform app.assistra_log(new, 'assignment',
      case when old.assignee_id is not null then app.person_label(old.assignee_id) end,
      case when new.assignee_id is null then 'nobody' else app.person_label(new.assignee_id) end);
    perform app.assistra_tell(new, array[new.assignee_id], 'assigned', format('Ticket #%s is yours now', new.ticket_number), new.subject);
    perform app.assistra_start_rules(new, 'assigned');
  end if;
  if new.tags <> old.tags then
    perform app.assistra_log(new, 'tag_added', null, tag) from unnest(new.tags) tag where tag <> all (old.tags);
    perform app.assistra_log(new, 'tag_removed', tag) from unnest(old.tags) tag where tag <> all (new.tags);
  end if;
  return null;
end $$;

create or replace function app.assistra_contact(p_workspace_id uuid, p_contact jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := nullif(trim(p_contact ->> 'email'), '');
  v_name constant text := left(coalesce(nullif(trim(p_contact ->> 'name'), ''), split_part(v_email, '@', 1)), 300);
  v_id uuid;
begin
  if p_contact ? 'id' then
    return (select id from public.assistra_contacts where id = app.as_id(p_contact ->> 'id') and workspace_id = p_workspace_id);
  end if;
  if v_email !~ '^[^\s@,;<>]+@[^\s@,;<>]+$' then
    raise exception 'This is no e-mail address: %', v_email using errcode = 'PT422';
  end if;
  if v_name is null then return null; end if;
  select id into v_id from public.assistra_contacts where workspace_id = p_workspace_id and lower(email) = lower(v_email);
  if v_id is null then
    insert into public.assistra_contacts (workspace_id, name, email, phone)
    values (p_workspace_id, v_name, v_email, left(nullif(trim(p_contact ->> 'phone'), ''), 100)) returning id into v_id;
  end if;
  return v_id;
end $$;

create or replace function app.assistra_open_ticket(p_workspace_id uuid, p_ticket jsonb) returns public.assistra_tickets
language plpgsql security definer set search_path = '' as $$
declare
  v_ticket public.assistra_tickets;
  v_number int;
  v_priority constant text := coalesce(p_ticket ->> 'priority', 'medium');
  v_channel constant text := coalesce(nullif(p_ticket ->> 'channel', ''), 'email');
  v_tags constant text[] := array(
    select distinct trim(tag) from jsonb_array_elements_text(app.list(p_ticket -> 'tags')) tag where trim(tag) <> '');
begin
  -- Those who open tickets of one workspace take turns here: numbers have no gaps, and nobody gets two at once.
  insert into app.assistra_numbers as n (workspace_id, last_number) values (p_workspace_id, 1)
  on conflict (workspace_id) do update set last_number = n.last_number + 1 returning last_number into v_number;
  insert into public.assistra_tickets
    (workspace_id, ticket_number, subject, description, priority, channel, tags, contact_id, assignee_id, created_by, waiting_since)
  values (p_workspace_id, v_number, left(coalesce(nullif(trim(p_ticket ->> 'subject'), ''), '(no subject)'), 500),
    left(coalesce(p_ticket ->> 'description', ''), 20000), v_priority, v_channel, v_tags,
    app.assistra_contact(p_workspace_id, p_ticket -> 'contact'),
    coalesce(app.as_id(p_ticket ->> 'assignee_id'), app.assistra_route(p_workspace_id, v_channel, v_priority, v_tags)),
    auth.uid(), now())
  returning * into v_ticket;

  perform app.assistra_log(v_ticket, 'created', p_actor => (select name from public.assistra_contacts where id = v_ticket.contact_id));
  perform app.assistra_tell(v_ticket,
    case when v_ticket.assignee_id is null then app.assistra_agents(p_workspace_id) else array[v_ticket.assignee_id] end,
    'new_ticket', 'New ticket: ' || v_ticket.subject,
    format('#%s · %s priority via %s', v_number, v_priority, v_channel));
  if p_ticket -> 'is_automatic' is distinct from 'true' then perform app.assistra_start_rules(v_ticket, 'ticket_created'); end if;
  return v_ticket;
end $$;

create or replace function public.assistra_create_ticket(p_workspace_id uuid, p_ticket jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
begin
  perform app.assistra_require(p_workspace_id, 'editor');
  return (app.assistra_open_ticket(p_workspace_id, p_ticket - 'is_automatic')).id;
end $$;

select app.offer('public.assistra_create_ticket(uuid,jsonb)', 'authenticated');

create or replace function app.assistra_follow_contact() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_kept_change('assistra_tickets', new.workspace_id, array_agg(id), '')
  from public.assistra_tickets where contact_id = new.id and status <> 'closed' having count(*) > 0;
  return null;
end $$;

create or replace function public.assistra_find_tickets(p_workspace_id uuid, p_text text, p_most int default 100)
returns table (ticket_id uuid, excerpt text) language plpgsql stable security definer set search_path = '' as $$
declare
  v_text constant text := app.search_form(left(trim(p_text), 200));
  v_plain constant tsquery := plainto_tsquery('simple', v_text);
  -- People search while they type the last word.
  v_query constant tsquery := case when numnode(v_plain) > 0 then (v_plain::text || ':*')::tsquery end;
begin
  perform app.assistra_require(p_workspace_id, 'viewer');
  return query
    with found as (
      select t.id, null::text as words from public.assistra_tickets t
      where t.workspace_id = p_workspace_id and v_text ~ '^#?\d{1,9}$' and t.ticket_number = ltrim(v_text, '#')::int
      union all
      (select t.id, null from public.assistra_tickets t
      where to_tsvector('simple', app.search_form(t.subject)) @@ v_query and t.workspace_id = p_workspace_id limit 2000)
      union all
      (select t.id, c.email from public.assistra_contacts c join public.assistra_tickets t on t.contact_id = c.id
      where to_tsvector('simple', app.search_form(c.name || ' ' || coalesce(c.email, ''))) @@ v_query
        and c.workspace_id = p_workspace_id limit 2000)
      union all
      (select m.ticket_id, m.body from public.assistra_messages m
      where to_tsvector('simple', app.search_form(left(m.body, 20000))) @@ v_query and m.workspace_id = p_workspace_id limit 2000)
    )
    select t.id, (select left(regexp_replace(
        substr(f.words, greatest(1, strpos(app.search_form(f.words), split_part(v_text, ' ', 1)) - 40)), '\s+', ' ', 'g'), 160)
      from found f where f.id = t.id order by f.words is not null limit 1)
    from public.assistra_tickets t where t.id in (select id from found)
    order by t.updated_at desc, t.id limit least(p_most, 500);
end $$;

select app.offer('public.assistra_find_tickets(uuid,text,integer)', 'authenticated');

create or replace function app.wake_work(p_kind text, p_at timestamptz default now(), p_payload jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
begin
  if p_at is null or exists (
    select from public.due_work where kind = p_kind and payload = p_payload and status = 'waiting' and due_at <= p_at) then return; end if;
  update public.due_work set due_at = p_at where kind = p_kind and payload = p_payload and status = 'waiting';
  if not found then insert into public.due_work (kind, payload, due_at) values (p_kind, p_payload, p_at); end if;
  notify due_work;
end $$;

create or replace function public.wake_mail(p_at timestamptz default now()) returns void
language sql security definer set search_path = '' as $$
  select app.wake_work('send-letters', p_at)
$$;

select app.offer('public.wake_mail(timestamp with time zone)', 'service_role');

create or replace function app.send_letter(
  p_app text, p_workspace_id uuid, p_email text, p_mailing jsonb, p_answers text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_mailing uuid := gen_random_uuid();
  v_letter uuid;
begin
  -- People may write to each other as they like, machines may not.
  perform public.count_letter(case when (p_mailing ->> 'is_automatic')::boolean then p_email end, auth.uid());
  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, from_name, from_email, reply_to, subject, html, plain, footer)
  select v_mailing, p_workspace_id, p_app, coalesce(can_leave, false), coalesce(is_automatic, false), coalesce(is_followed, false),
    from_name, from_email, reply_to, subject, html, plain, footer
  from jsonb_populate_record(null::public.mailings, p_mailing);
  insert into public.mail_letters (mailing_id, email, answers, fields)
  values (v_mailing, trim(p_email), p_answers, p_mailing -> 'fields') returning id into v_letter;
  perform public.wake_mail();
  return v_letter;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger complete before insert or update on public.assistra_tickets
  for each row execute function app.assistra_complete_ticket();
create trigger follow after insert or update on public.assistra_tickets
  for each row execute function app.assistra_follow_ticket();
create trigger follow after update of name on public.assistra_contacts
  for each row when (new.name <> old.name) execute function app.assistra_follow_contact();
create trigger sign before insert on public.assistra_messages
  for each row when (current_user = 'authenticated') execute function app.assistra_sign();
create trigger follow after insert on public.assistra_messages
  for each row execute function app.assistra_follow_message();
create trigger sign before insert on public.assistra_scheduled_messages
  for each row when (current_user = 'authenticated') execute function app.assistra_sign();
create trigger plan after insert on public.assistra_scheduled_messages
  for each row execute function app.assistra_plan_message();
create trigger withdraw before update on public.assistra_scheduled_messages
  for each row when (new.status = 'cancelled' and old.status = 'pending') execute function app.assistra_withdraw();
create trigger touch before update on public.assistra_kb_articles
  for each row execute function app.assistra_touch_article();

select app.open_mail('assistra', 'app.assistra_told');
select app.open_folder('assistra', 'app.assistra_may_use_files');

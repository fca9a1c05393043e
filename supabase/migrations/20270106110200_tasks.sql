-- Projects with their tasks, which many people change at once.

-- ---------------------------------------------------------------- projects

create table public.workstep_projects (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  description text check (length(description) <= 20000),
  icon text not null default '📋' check (length(icon) <= 40),
  color text not null default '#d946ef' check (color ~ '^#[0-9a-fA-F]{6}$'),
  status text not null default 'active' check (status in ('active', 'archived')),
  archived_at timestamptz,
  is_favorite boolean not null default false,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.workstep_projects (workspace_id, created_at desc);
select app.touches('public.workstep_projects');
select app.protect_workspace('public.workstep_projects');
-- What is over goes to the archive, and can come back from there.
revoke delete on public.workstep_projects from authenticated;

-- Written without a connection too, and then in any order: what tasks say of their section is no foreign key.
create table public.workstep_sections (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  project_id uuid not null references public.workstep_projects (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  position double precision not null default 0 check (abs(position) < 1e15),
  color text check (color ~ '^#[0-9a-fA-F]{6}$'),
  -- Of a section that was made under a status's name: tasks moved there get it.
  status text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.workstep_sections (project_id, position);
create index on public.workstep_sections (workspace_id);
select app.touches('public.workstep_sections');
select app.protect_workspace('public.workstep_sections');
select app.keep_list('public.workstep_sections', 'project_id');

create table public.workstep_sprints (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  project_id uuid not null references public.workstep_projects (id) on delete cascade,
  name text not null default 'New Sprint' check (trim(name) <> '' and length(name) <= 300),
  goal text check (length(goal) <= 20000),
  start_date date,
  end_date date,
  status text not null default 'planned' check (status in ('planned', 'active', 'completed')),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.workstep_sprints (project_id, created_at desc);
create index on public.workstep_sprints (workspace_id);
select app.touches('public.workstep_sprints');
select app.protect_workspace('public.workstep_sprints');

create table public.workstep_milestones (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  project_id uuid not null references public.workstep_projects (id) on delete cascade,
  name text not null default 'New Milestone' check (trim(name) <> '' and length(name) <= 300),
  description text check (length(description) <= 20000),
  due_date date,
  color text not null default '#d946ef' check (color ~ '^#[0-9a-fA-F]{6}$'),
  status text not null default 'upcoming' check (status in ('upcoming', 'in_progress', 'completed', 'missed')),
  position int not null default 0,
  completed_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.workstep_milestones (project_id, position);
create index on public.workstep_milestones (workspace_id);
select app.touches('public.workstep_milestones');
select app.protect_workspace('public.workstep_milestones');

create table public.workstep_custom_fields (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  project_id uuid not null references public.workstep_projects (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  field_type text not null default 'text' check (field_type in ('text', 'number', 'url', 'date', 'checkbox', 'select')),
  options jsonb,
  position int not null default 0,
  is_required boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.workstep_custom_fields (project_id, position);
create index on public.workstep_custom_fields (workspace_id);
select app.touches('public.workstep_custom_fields');
select app.protect_workspace('public.workstep_custom_fields');

-- ---------------------------------------------------------------- tasks

create table public.workstep_tasks (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  project_id uuid not null references public.workstep_projects (id) on delete cascade,
  section_id uuid,
  parent_task_id uuid references public.workstep_tasks (id) on delete cascade,
  title text not null check (trim(title) <> '' and length(title) <= 1000),
  description text check (length(description) <= 100000),
  status text not null default 'todo' check (status in ('todo', 'in_progress', 'in_review', 'blocked', 'done')),
  priority text not null default 'none' check (priority in ('urgent', 'high', 'medium', 'low', 'none')),
  -- These two follow the status, whichever of them was written.
  is_completed boolean not null default false,
  completed_at timestamptz,
  due_date date,
  start_date date,
  assignee_id uuid references auth.users (id) on delete set null,
  estimated_hours numeric check (estimated_hours >= 0 and estimated_hours < 1e6),
  -- What was recorded on it, kept by the database.
  actual_hours numeric,
  position double precision not null default 0 check (abs(position) < 1e15),
  is_recurring boolean not null default false,
  recurrence_rule jsonb check (recurrence_rule is null or jsonb_typeof(recurrence_rule) = 'object'),
  sprint_id uuid references public.workstep_sprints (id) on delete set null,
  milestone_id uuid references public.workstep_milestones (id) on delete set null,
  -- By the id of the project's own field.
  field_values jsonb not null default '{}' check (jsonb_typeof(field_values) = 'object'),
  -- As workstep_task_labels has them, so that they come along with the task.
  label_ids uuid[] not null default '{}',
  -- Hidden for a day, and then gone with all that belongs to it.
  deleted_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
-- A task has its place among those of its parent, its section, or its project's tasks without one.
create index workstep_tasks_place on public.workstep_tasks (coalesce(parent_task_id, section_id, project_id), position, id);
create index on public.workstep_tasks (project_id, position);
create index on public.workstep_tasks (workspace_id, due_date) where not is_completed;
create index on public.workstep_tasks (workspace_id, completed_at) where is_completed;
create index on public.workstep_tasks (assignee_id, due_date, id) where not is_completed;
create index on public.workstep_tasks (created_by, due_date, id) where not is_completed;
create index on public.workstep_tasks (assignee_id, completed_at desc, id) where is_completed;
create index on public.workstep_tasks (created_by, completed_at desc, id) where is_completed;
create index on public.workstep_tasks (parent_task_id) where parent_task_id is not null;
create index on public.workstep_tasks (sprint_id) where sprint_id is not null;
create index on public.workstep_tasks (milestone_id) where milestone_id is not null;
create index on public.workstep_tasks (deleted_at) where deleted_at is not null;
select app.touches('public.workstep_tasks');
select app.protect_workspace('public.workstep_tasks');
revoke delete on public.workstep_tasks from authenticated;
select app.keep_list('public.workstep_tasks', 'project_id');

create table public.workstep_labels (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 100),
  color text not null check (color ~ '^#[0-9a-fA-F]{6}$'),
  created_at timestamptz not null default now()
);
create index on public.workstep_labels (workspace_id);
select app.protect_workspace('public.workstep_labels');

create table public.workstep_task_labels (
  task_id uuid not null references public.workstep_tasks (id) on delete cascade,
  label_id uuid not null references public.workstep_labels (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  primary key (task_id, label_id)
);
create index on public.workstep_task_labels (label_id);
create index on public.workstep_task_labels (workspace_id);
select app.protect_workspace('public.workstep_task_labels');

create table public.workstep_task_dependencies (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  -- That of the task that waits.
  project_id uuid not null references public.workstep_projects (id) on delete cascade,
  task_id uuid not null references public.workstep_tasks (id) on delete cascade,
  depends_on_task_id uuid not null references public.workstep_tasks (id) on delete cascade,
  dependency_type text not null default 'blocked_by' check (dependency_type = 'blocked_by'),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (task_id, depends_on_task_id),
  check (task_id <> depends_on_task_id)
);
create index on public.workstep_task_dependencies (depends_on_task_id);
create index on public.workstep_task_dependencies (project_id);
create index on public.workstep_task_dependencies (workspace_id);
select app.protect_workspace('public.workstep_task_dependencies');
-- A function adds them: two people at once could otherwise close a circle.
revoke insert, update on public.workstep_task_dependencies from authenticated;

-- ---------------------------------------------------------------- around a task

create table public.workstep_comments (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  task_id uuid not null references public.workstep_tasks (id) on delete cascade,
  parent_id uuid references public.workstep_comments (id) on delete set null,
  -- Nobody, where a rule wrote it.
  user_id uuid default auth.uid() references auth.users (id) on delete set null,
  rule_name text,
  content text not null check (trim(content) <> '' and length(content) <= 20000),
  reactions jsonb not null default '{}',
  is_edited boolean not null default false,
  is_resolved boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.workstep_comments (task_id, created_at);
create index on public.workstep_comments (parent_id) where parent_id is not null;
create index on public.workstep_comments (workspace_id);
select app.touches('public.workstep_comments');
select app.protect_workspace('public.workstep_comments');
create policy own_to_remove on public.workstep_comments as restrictive for delete to authenticated
  using (user_id = (select auth.uid()));

create table public.workstep_attachments (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  task_id uuid not null references public.workstep_tasks (id) on delete cascade,
  file_url text not null check (length(file_url) <= 2000),
  -- Below "<workspace>/workstep/", where its file lies.
  file_key text not null check (file_key ~ '^[^/]' and file_key !~ '(^|/)\.{1,2}(/|$)' and length(file_key) <= 1000),
  file_name text not null check (trim(file_name) <> '' and length(file_name) <= 500),
  file_size bigint not null default 0 check (file_size >= 0),
  mime_type text not null default 'application/octet-stream',
  uploaded_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.workstep_attachments (task_id, created_at desc);
create index on public.workstep_attachments (workspace_id, file_key);
select app.protect_workspace('public.workstep_attachments');
revoke update on public.workstep_attachments from authenticated;

create table public.workstep_task_watchers (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  task_id uuid not null references public.workstep_tasks (id) on delete cascade,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  unique (task_id, user_id)
);
create index on public.workstep_task_watchers (workspace_id);
create index on public.workstep_task_watchers (user_id);
select app.protect_workspace('public.workstep_task_watchers', 'viewer', 'viewer');
revoke update on public.workstep_task_watchers from authenticated;
create policy own_to_add on public.workstep_task_watchers as restrictive for insert to authenticated
  with check (user_id = (select auth.uid()));
create policy own_to_remove on public.workstep_task_watchers as restrictive for delete to authenticated
  using (user_id = (select auth.uid()));

create table public.workstep_task_history (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  task_id uuid not null references public.workstep_tasks (id) on delete cascade,
  field text not null,
  old_value text,
  new_value text,
  changed_by uuid references auth.users (id) on delete set null,
  changed_at timestamptz not null default now()
);
create index on public.workstep_task_history (task_id, changed_at desc);
create index on public.workstep_task_history (workspace_id);
select app.protect_workspace('public.workstep_task_history');
select app.only_read('public.workstep_task_history');

create table public.workstep_activity_log (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  project_id uuid references public.workstep_projects (id) on delete cascade,
  task_id uuid references public.workstep_tasks (id) on delete set null,
  -- Nobody, where a rule or another program did it.
  user_id uuid references auth.users (id) on delete set null,
  action text not null,
  field_changed text,
  old_value text,
  new_value text,
  metadata jsonb not null default '{}',
  created_at timestamptz not null default now()
);
create index on public.workstep_activity_log (project_id, created_at desc);
create index on public.workstep_activity_log (workspace_id, created_at desc);
create index on public.workstep_activity_log (task_id) where task_id is not null;
select app.protect_workspace('public.workstep_activity_log');
select app.only_read('public.workstep_activity_log');

create table public.workstep_notifications (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  type text not null default 'other',
  title text not null,
  message text not null default '',
  project_id uuid references public.workstep_projects (id) on delete cascade,
  task_id uuid references public.workstep_tasks (id) on delete cascade,
  is_read boolean not null default false,
  is_dismissed boolean not null default false,
  created_at timestamptz not null default now()
);
create index on public.workstep_notifications (user_id, created_at desc) where not is_dismissed;
create index on public.workstep_notifications (workspace_id);
create index on public.workstep_notifications (task_id) where task_id is not null;
select app.protect_personal('public.workstep_notifications');
revoke insert, update on public.workstep_notifications from authenticated;
grant update (is_read, is_dismissed) on public.workstep_notifications to authenticated;

-- ---------------------------------------------------------------- hours

-- Hours outlive their task, so they keep its name.
create table public.workstep_time_entries (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  project_id uuid references public.workstep_projects (id) on delete set null,
  task_id uuid references public.workstep_tasks (id) on delete set null,
  task_title text not null default '',
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  duration_minutes int not null check (duration_minutes between 1 and 1440),
  -- The day that the work belongs to, whenever it was written down.
  day date not null default (now() at time zone 'UTC')::date,
  started_at timestamptz,
  ended_at timestamptz,
  description text check (length(description) <= 5000),
  created_at timestamptz not null default now()
);
create index on public.workstep_time_entries (user_id, day);
create index on public.workstep_time_entries (task_id) where task_id is not null;
create index on public.workstep_time_entries (workspace_id, day);
create index on public.workstep_time_entries (project_id) where project_id is not null;
select app.protect_workspace('public.workstep_time_entries');
create policy own_to_add on public.workstep_time_entries as restrictive for insert to authenticated
  with check (user_id = (select auth.uid()));
create policy own_to_change on public.workstep_time_entries as restrictive for update to authenticated
  using (user_id = (select auth.uid()));
create policy own_to_remove on public.workstep_time_entries as restrictive for delete to authenticated
  using (user_id = (select auth.uid()));

-- One at a time for each person. It goes on whatever becomes of the window.
create table public.workstep_timers (
  user_id uuid primary key references auth.users (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  task_id uuid not null references public.workstep_tasks (id) on delete cascade,
  started_at timestamptz not null default now()
);
create index on public.workstep_timers (workspace_id);
create index on public.workstep_timers (task_id);
select app.protect_personal('public.workstep_timers');
select app.only_read('public.workstep_timers');

-- ---------------------------------------------------------------- ways to work

create table public.workstep_views (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  project_id uuid not null references public.workstep_projects (id) on delete cascade,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  view_type text not null default 'list',
  filters jsonb not null default '[]',
  sort_config jsonb not null default '{}',
  group_by text,
  is_shared boolean not null default false,
  created_at timestamptz not null default now()
);
create index on public.workstep_views (project_id, created_at);
create index on public.workstep_views (workspace_id);
create index on public.workstep_views (user_id);
-- Everyone who sees the tasks may keep a view of them.
select app.protect_workspace('public.workstep_views', 'viewer', 'viewer');
create policy own_or_shared on public.workstep_views as restrictive for select to authenticated
  using (is_shared or user_id = (select auth.uid()));
create policy own_to_add on public.workstep_views as restrictive for insert to authenticated
  with check (user_id = (select auth.uid()));
create policy own_to_change on public.workstep_views as restrictive for update to authenticated
  using (user_id = (select auth.uid()));
create policy own_to_remove on public.workstep_views as restrictive for delete to authenticated
  using (user_id = (select auth.uid()));

create table public.workstep_templates (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  template_type text not null check (template_type in ('project', 'task')),
  description text check (length(description) <= 20000),
  template_data jsonb not null default '{}' check (jsonb_typeof(template_data) = 'object'),
  icon text not null default '📋' check (length(icon) <= 40),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.workstep_templates (workspace_id, created_at desc);
select app.protect_workspace('public.workstep_templates');

create table public.workstep_automations (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  project_id uuid not null references public.workstep_projects (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  trigger_type text not null check (trigger_type in ('task_created', 'task_completed', 'status_changed', 'priority_changed',
    'assignee_changed', 'due_date_approaching', 'task_moved_to_section', 'comment_added')),
  trigger_config jsonb not null default '{}' check (jsonb_typeof(trigger_config) = 'object'),
  action_type text not null check (action_type in ('set_status', 'set_priority', 'set_assignee', 'move_to_section',
    'add_label', 'add_comment', 'mark_complete', 'set_due_date')),
  action_config jsonb not null default '{}' check (jsonb_typeof(action_config) = 'object'),
  is_active boolean not null default true,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.workstep_automations (project_id, created_at desc);
create index on public.workstep_automations (workspace_id);
select app.touches('public.workstep_automations');
select app.protect_workspace('public.workstep_automations');

-- A task on its way through a rule, and then what became of it.
create table public.workstep_automation_logs (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  project_id uuid not null references public.workstep_projects (id) on delete cascade,
  automation_id uuid not null references public.workstep_automations (id) on delete cascade,
  task_id uuid references public.workstep_tasks (id) on delete set null,
  task_title text not null default '',
  status text not null default 'active' check (status in ('active', 'completed', 'failed')),
  message text,
  step text,
  tries int not null default 0,
  due_at timestamptz not null default now(),
  -- How many rules set each other off before it.
  round int not null default 0,
  executed_at timestamptz not null default now()
);
create index on public.workstep_automation_logs (project_id, executed_at desc);
create index on public.workstep_automation_logs (automation_id, executed_at desc);
create index on public.workstep_automation_logs (task_id) where task_id is not null;
create index on public.workstep_automation_logs (workspace_id);
select app.protect_workspace('public.workstep_automation_logs');
select app.only_read('public.workstep_automation_logs');

create table public.workstep_webhooks (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  -- Of all projects where none is named.
  project_id uuid references public.workstep_projects (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  direction text not null check (direction in ('incoming', 'outgoing')),
  url text check (url ~ '^https?://\S+$' and length(url) <= 2000),
  secret text check (length(secret) between 1 and 200),
  events text[] not null default '{}',
  is_active boolean not null default true,
  failure_count int not null default 0,
  -- Calls of an incoming one within the last minute that had any.
  calls int not null default 0,
  minute timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  check (direction = 'incoming' or url is not null)
);
create index on public.workstep_webhooks (workspace_id, created_at desc);
create index on public.workstep_webhooks (project_id) where project_id is not null;
select app.touches('public.workstep_webhooks');
-- The address of an incoming one is its only key.
select app.protect_workspace('public.workstep_webhooks', 'admin', 'admin');
select app.open_webhooks('workstep', 'public.workstep_webhooks');

select app.announce('public.workstep_projects', 'public.workstep_sprints', 'public.workstep_milestones',
  'public.workstep_task_dependencies', 'public.workstep_comments', 'public.workstep_notifications');
select app.open_channels('workstep-presence-', 'public.workstep_projects');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.next_run_date(date,text,integer,integer);

create or replace function app.next_run_date(p_date date, p_frequency text, p_count int, p_anchor_day int, p_weekdays int[] default '{}') returns date
language sql immutable set search_path = '' as $$
  select case p_frequency
    when 'daily' then p_date + p_count
    when 'weekly' then coalesce(
      (select p_date - extract(isodow from p_date)::int + min((d + 6) % 7 + 1) from unnest(p_weekdays) d where (d + 6) % 7 + 1 > extract(isodow from p_date)),
      (select p_date - extract(isodow from p_date)::int + 7 * p_count + min((d + 6) % 7 + 1) from unnest(p_weekdays) d),
      p_date + 7 * p_count)
    else least(month + p_anchor_day - 1, (month + interval '1 month')::date - 1)
  end
  from (select (date_trunc('month', p_date::timestamp)
    + make_interval(months => p_count * case p_frequency when 'monthly' then 1 when 'quarterly' then 3 else 12 end))::date as month) next
$$;

create or replace function public.workstep_my_tasks() returns setof jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_me constant uuid := auth.uid();
  v_workspaces constant uuid[] := app.my_workspaces();
begin
  return query with project as materialized (
    select id, name, icon from public.workstep_projects where status = 'active' and workspace_id = any (v_workspaces)
  ), own as (
    (select t.id, t.due_date, false as is_done, null::timestamptz as done_at from project p join public.workstep_tasks t on t.project_id = p.id
      where t.assignee_id = v_me and not t.is_completed and t.deleted_at is null order by t.due_date, t.id limit 1000)
    union
    (select t.id, t.due_date, false, null from project p join public.workstep_tasks t on t.project_id = p.id
      where t.created_by = v_me and not t.is_completed and t.deleted_at is null order by t.due_date, t.id limit 1000)
    union
    (select t.id, t.due_date, true, t.completed_at from project p join public.workstep_tasks t on t.project_id = p.id
      where t.assignee_id = v_me and t.is_completed and t.deleted_at is null order by t.completed_at desc, t.id limit 50)
    union
    (select t.id, t.due_date, true, t.completed_at from project p join public.workstep_tasks t on t.project_id = p.id
      where t.created_by = v_me and t.is_completed and t.deleted_at is null order by t.completed_at desc, t.id limit 50)
  ), listed as (select * from own order by is_done, due_date, done_at desc, id limit 1100)
  select jsonb_strip_nulls(jsonb_build_object('id', t.id, 'project_id', t.project_id, 'title', t.title, 'status', t.status, 'priority', t.priority,
    'is_completed', t.is_completed, 'completed_at', t.completed_at, 'due_date', t.due_date, 'is_recurring', t.is_recurring,
    'project_name', p.name, 'project_icon', p.icon, 'parent_title', u.title))
  from listed l join public.workstep_tasks t on t.id = l.id join project p on p.id = t.project_id
  left join public.workstep_tasks u on u.id = t.parent_task_id
  order by l.is_done, l.due_date, l.done_at desc, l.id;
end $$;

select app.offer('public.workstep_my_tasks()', 'authenticated');

create or replace function public.workstep_report(p_workspace_id uuid, p_project_id uuid, p_days int, p_today date) returns jsonb
language sql stable set search_path = '' as $$
  with task as (
    select t.status, t.priority, t.assignee_id, coalesce(not t.is_completed and t.due_date < p_today, false) as is_late,
      -- Counted from the week's Monday.
      case when t.created_at >= w.first then ((t.created_at at time zone 'UTC')::date - w.first) / 7 end as made,
      case when t.completed_at >= w.first then ((t.completed_at at time zone 'UTC')::date - w.first) / 7 end as finished,
      extract(epoch from t.completed_at - t.created_at) as seconds
    from (select (date_trunc('week', p_today::timestamp))::date
      - 7 * (case when p_days is null then 12 else greatest(ceil(p_days / 7.0)::int, 1) end - 1) as first) w, public.workstep_tasks t
    where t.workspace_id = p_workspace_id and t.deleted_at is null and t.parent_task_id is null
      and (t.project_id = p_project_id or p_project_id is null and t.project_id in (
        select id from public.workstep_projects where workspace_id = p_workspace_id and status = 'active'))
      and (p_days is null or not t.is_completed or t.completed_at >= p_today - p_days + 1)
  ), counted as materialized (
    -- One pass over the tasks, however many there are; the rest adds up what is left.
    select status, priority, assignee_id, is_late, made, finished, count(*) as n, sum(seconds) as seconds
    from task group by status, priority, assignee_id, is_late, made, finished
  )
  select jsonb_build_object(
    'total', coalesce(sum(n), 0), 'completed', coalesce(sum(n) filter (where status = 'done'), 0),
    'in_progress', coalesce(sum(n) filter (where status = 'in_progress'), 0), 'overdue', coalesce(sum(n) filter (where is_late), 0),
    'avg_days', coalesce(round((sum(seconds) filter (where status = 'done') / 86400 / sum(n) filter (where status = 'done'))::numeric, 1), 0),
    'status', (select coalesce(jsonb_object_agg(status, n), '{}') from (select status, sum(n) as n from counted group by status) s),
    'priority', (select coalesce(jsonb_object_agg(priority, n), '{}') from (select priority, sum(n) as n from counted group by priority) s),
    'members', (select coalesce(jsonb_agg(m order by m.completed desc, m.in_progress desc, m.user_id), '[]') from (
      select assignee_id as user_id, coalesce(sum(n) filter (where status = 'done'), 0) as completed,
        coalesce(sum(n) filter (where status <> 'done' and not is_late), 0) as in_progress, coalesce(sum(n) filter (where is_late), 0) as overdue
      from counted where assignee_id is not null group by assignee_id) m),
    'weeks', (select jsonb_agg(jsonb_build_object('start', date_trunc('week', p_today::timestamp)::date - 7 * (weeks - 1 - i),
        'created', (select coalesce(sum(n), 0) from counted where made = i), 'completed', (select coalesce(sum(n), 0) from counted where finished = i)) order by i)
      from (select case when p_days is null then 12 else greatest(ceil(p_days / 7.0)::int, 1) end as weeks) w, generate_series(0, weeks - 1) i))
  from counted
$$;

select app.offer('public.workstep_report(uuid,uuid,integer,date)', 'authenticated');

create or replace function public.workstep_workload(p_workspace_id uuid, p_project_id uuid, p_start date, p_today date)
returns table (user_id uuid, day date, tasks int, hours numeric, late int, urgent int) language sql stable set search_path = '' as $$
  select t.assignee_id, d.day, count(*)::int, coalesce(sum(greatest(t.estimated_hours - coalesce(s.hours, 0), 0)), 0),
    count(*) filter (where t.due_date < p_today)::int, count(*) filter (where t.priority in ('urgent', 'high'))::int
  from public.workstep_tasks t join public.workstep_projects p on p.id = t.project_id and p.status = 'active'
  left join lateral (
    select sum(estimated_hours) as hours from public.workstep_tasks where parent_task_id = t.id and deleted_at is null) s on true
  cross join lateral (select case when t.due_date < p_today and p_today between p_start and p_start + 6 then p_today else t.due_date end as day) d
  where t.workspace_id = p_workspace_id and (p_project_id is null or t.project_id = p_project_id) and not t.is_completed and t.deleted_at is null
    and t.due_date <= p_start + 6 and d.day between p_start and p_start + 6
  group by t.assignee_id, d.day
$$;

select app.offer('public.workstep_workload(uuid,uuid,date,date)', 'authenticated');

create or replace function public.workstep_find_tasks(p_workspace_id uuid, p_words text[]) returns table (id uuid, project_id uuid, title text, project_name text, is_completed boolean)
language sql stable set search_path = '' as $$
  select t.id, t.project_id, t.title, p.name, t.is_completed
  from public.workstep_tasks t join public.workstep_projects p on p.id = t.project_id and p.status = 'active'
  where t.workspace_id = p_workspace_id and t.deleted_at is null
    and not exists (select from unnest(p_words) w where strpos(lower(t.title), lower(w)) = 0)
  order by t.is_completed, t.updated_at desc, t.id limit 20
$$;

select app.offer('public.workstep_find_tasks(uuid,text[])', 'authenticated');

create or replace function public.workstep_task_project(p_task_id uuid) returns uuid language sql stable set search_path = '' as $$
  select project_id from public.workstep_tasks where id = p_task_id and deleted_at is null
$$;

select app.offer('public.workstep_task_project(uuid)', 'authenticated');

create or replace function public.workstep_start_timer(p_task_id uuid) returns public.workstep_timers
language plpgsql security definer set search_path = '' as $$
declare
  v_task public.workstep_tasks;
  v_timer public.workstep_timers;
begin
  select * into v_task from public.workstep_tasks where id = p_task_id and deleted_at is null;
  perform app.workstep_require(v_task.workspace_id, 'editor');
  insert into public.workstep_timers (user_id, workspace_id, task_id, started_at)
  values (auth.uid(), v_task.workspace_id, p_task_id, clock_timestamp()) on conflict do nothing returning * into v_timer;
  if v_timer.user_id is null then raise exception 'Stop the current timer first' using errcode = 'PT409'; end if;
  perform app.workstep_log(v_task.workspace_id, v_task.project_id, v_task.id, 'timer_started', null, null, null, v_task.title);
  return v_timer;
end $$;

select app.offer('public.workstep_start_timer(uuid)', 'authenticated');

create or replace function public.workstep_stop_timer(p_day date, p_minutes int default null) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_timer public.workstep_timers;
  v_today constant date := (now() at time zone 'UTC')::date;
  v_minutes int := p_minutes;
begin
  select * into v_timer from public.workstep_timers where user_id = auth.uid() for update;
  if v_timer.user_id is null then return null; end if;
  if v_minutes is null then
    v_minutes := greatest(1, floor(extract(epoch from clock_timestamp() - v_timer.started_at) / 60 + 0.5));
    if v_minutes > 1440 then
      raise exception 'This timer ran for more than a day. Say how many minutes to record.' using errcode = 'PT409', detail = 'too_long';
    end if;
  end if;
  insert into public.workstep_time_entries (task_id, user_id, workspace_id, duration_minutes, started_at, ended_at, day)
  values (v_timer.task_id, auth.uid(), v_timer.workspace_id, v_minutes, v_timer.started_at, clock_timestamp(),
    case when p_day between v_today - 1 and v_today + 1 then p_day else v_today end);
  delete from public.workstep_timers where user_id = auth.uid();
  return v_minutes;
end $$;

select app.offer('public.workstep_stop_timer(date,integer)', 'authenticated');

create or replace function public.workstep_cancel_timer() returns void language sql security definer set search_path = '' as $$
  delete from public.workstep_timers where user_id = auth.uid()
$$;

select app.offer('public.workstep_cancel_timer()', 'authenticated');

create or replace function app.workstep_require(p_workspace_id uuid, p_role text) returns void
language plpgsql stable set search_path = '' as $$
begin
  if p_workspace_id is null or not p_workspace_id = any (app.my_workspaces(p_role)) then
    raise exception 'You may not change this.' using errcode = '42501';
  end if;
end $$;

create or replace function app.workstep_belong() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_new constant jsonb := to_jsonb(new);
  v_home jsonb;
begin
  if tg_op = 'UPDATE' then
    -- What it hung on may be gone.
    if v_new ->> 'project_id' <> to_jsonb(old) ->> 'project_id' or v_new ->> 'task_id' <> to_jsonb(old) ->> 'task_id' then
      raise exception 'This stays where it is.' using errcode = '42501';
    end if;
    return new;
  end if;
  if v_new ? 'task_id' then
    select jsonb_build_object('workspace_id', workspace_id, 'project_id', project_id, 'task_title', title) into v_home
    from public.workstep_tasks where id = (v_new ->> 'task_id')::uuid;
  else
    select jsonb_build_object('workspace_id', workspace_id) into v_home
    from public.workstep_projects where id = (v_new ->> 'project_id')::uuid;
  end if;
  if v_home is null then
    raise exception '%', case when v_new ? 'task_id' then 'This task is no longer there.' else 'This project is no longer there.' end
      using errcode = 'PT404';
  end if;
  return jsonb_populate_record(new, v_home);
end $$;

create or replace function app.workstep_complete_project() returns trigger language plpgsql set search_path = '' as $$
begin
  new.description := nullif(trim(new.description), '');
  if new.status = 'active' then new.archived_at := null;
  elsif tg_op = 'INSERT' or old.status = 'active' then new.archived_at := now();
  else new.archived_at := old.archived_at;
  end if;
  return new;
end $$;

create or replace function app.workstep_status_named(p_name text) returns text language sql immutable set search_path = '' as $$
  select case app.name_key(p_name)
    when 'to do' then 'todo' when 'todo' then 'todo' when 'in progress' then 'in_progress' when 'in review' then 'in_review'
    when 'blocked' then 'blocked' when 'done' then 'done' end
$$;

create or replace function app.workstep_complete_section() returns trigger language plpgsql set search_path = '' as $$
begin
  new.status := case when tg_op = 'INSERT' then app.workstep_status_named(new.name) else old.status end;
  return new;
end $$;

create or replace function app.workstep_follow_section() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    -- Its tasks stay, without a section.
    update public.workstep_tasks set section_id = null where section_id = old.id and project_id = old.project_id;
  elsif not app.workstep_is_quiet() then
    perform app.workstep_log(new.workspace_id, new.project_id, null, 'section_created', null, null, new.name, null);
  end if;
  return null;
end $$;

create or replace function public.workstep_begin_project(
  p_workspace_id uuid, p_project jsonb, p_sections text[] default null, p_tasks jsonb default '[]'
) returns public.workstep_projects language plpgsql set search_path = '' as $$
declare v_project public.workstep_projects;
begin
  perform app.workstep_require(p_workspace_id, 'editor');
  perform set_config('app.is_quiet', 'on', true);
  insert into public.workstep_projects (workspace_id, name, description, icon, color)
  values (p_workspace_id, p_project ->> 'name', p_project ->> 'description',
    coalesce(nullif(p_project ->> 'icon', ''), '📋'), coalesce(nullif(p_project ->> 'color', ''), '#d946ef'))
  returning * into v_project;
  insert into public.workstep_sections (workspace_id, project_id, name, position)
  select p_workspace_id, v_project.id, name, n - 1
  from unnest(coalesce(p_sections, '{"To Do","In Progress",Done}')) with ordinality s (name, n);
  insert into public.workstep_tasks (workspace_id, project_id, section_id, title, priority, position)
  select p_workspace_id, v_project.id, s.id, t ->> 'title', coalesce(nullif(t ->> 'priority', ''), 'none'), n * 1000
  from jsonb_array_elements(app.list(p_tasks)) with ordinality e (t, n)
  left join lateral (
    select id from public.workstep_sections where project_id = v_project.id and name = t ->> 'section' order by position limit 1) s on true;
  perform set_config('app.is_quiet', '', true);
  return v_project;
end $$;

select app.offer('public.workstep_begin_project(uuid,jsonb,text[],jsonb)', 'authenticated');

create or replace function app.workstep_plan_day(p_workspace_id uuid) returns void language sql set search_path = '' as $$
  select public.schedule_work('workstep-morning', jsonb_build_object('workspace_id', p_workspace_id),
    date_trunc('day', now(), 'UTC') + interval '1 day 5 hours', p_workspace_id || ' ' || (now() at time zone 'UTC')::date)
$$;

create or replace function app.workstep_plan_days() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.workstep_plan_day(new.workspace_id);
  return null;
end $$;

create or replace function public.workstep_morning(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_today constant date := (now() at time zone 'UTC')::date;
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return; end if;
  delete from public.workstep_tasks where workspace_id = p_workspace_id and deleted_at < now() - interval '1 day';
  delete from public.workstep_notifications where workspace_id = p_workspace_id and created_at < now() - interval '90 days';

  perform app.workstep_notify(assignee_id, p_workspace_id, 'due',
    case when today = 0 then format('%s overdue', case late when 1 then '1 task is' else late || ' tasks are' end)
      else format('%s due today', case today when 1 then '1 task is' else today || ' tasks are' end) end,
    left(titles, 300), null, null, case when today + late = 1 then only_id end)
  from (
    select t.assignee_id, count(*) filter (where t.due_date = v_today) as today, count(*) filter (where t.due_date < v_today) as late,
      string_agg(t.title, ', ' order by t.due_date desc, t.id) as titles, (array_agg(t.id))[1] as only_id
    from public.workstep_tasks t join public.workstep_projects p on p.id = t.project_id and p.status = 'active'
    where t.workspace_id = p_workspace_id and not t.is_completed and t.deleted_at is null and t.due_date <= v_today and t.assignee_id is not null
    group by t.assignee_id
  ) due;

  perform app.workstep_start_rule(a, t)
  from public.workstep_automations a join public.workstep_projects p on p.id = a.project_id and p.status = 'active'
  join public.workstep_tasks t on t.project_id = a.project_id and not t.is_completed and t.deleted_at is null
    and t.due_date = v_today + coalesce(app.workstep_days(a.trigger_config ->> 'days_before'), 1)
  where a.workspace_id = p_workspace_id and a.trigger_type = 'due_date_approaching' and a.is_active;
  perform app.workstep_plan_day(p_workspace_id);
end $$;

select app.offer('public.workstep_morning(uuid)', 'service_role');

create or replace function app.workstep_take_items(p_project public.workstep_projects, p_items jsonb) returns int
language plpgsql set search_path = '' as $$
declare v_count int;
begin
  if p_project.id is null or p_project.status <> 'active' then
    raise exception 'This project is no longer active. Choose another one.' using errcode = 'PT422';
  elsif jsonb_array_length(app.list(p_items)) not between 1 and 100 then
    raise exception 'Bring between one and a hundred tasks at once.' using errcode = 'PT422';
  end if;
  insert into public.workstep_tasks (workspace_id, project_id, title, status, priority, position, description, due_date)
  select p_project.workspace_id, p_project.id, left(trim(i ->> 'title'), 1000), 'todo',
    case when i ->> 'priority' in ('urgent', 'high', 'medium', 'low', 'none') then i ->> 'priority' else 'medium' end,
    coalesce((select floor(max(position)) + 1 from public.workstep_tasks
      where coalesce(parent_task_id, section_id, project_id) = p_project.id), 0) + n - 1,
    nullif(left(concat_ws(E'\n', nullif(trim(i ->> 'description'), ''), 'Owner: ' || nullif(trim(i ->> 'owner'), ''),
      'Due: ' || nullif(trim(i ->> 'dueHint'), '')), 100000), ''),
    (app.read_moment(i ->> 'due_date') at time zone 'UTC')::date
  from jsonb_array_elements(app.list(p_items)) with ordinality e (i, n) where trim(coalesce(i ->> 'title', '')) <> '';
  get diagnostics v_count = row_count;
  return v_count;
end $$;

create or replace function public.workstep_add_items(p_project_id uuid, p_items jsonb) returns int
language plpgsql set search_path = '' as $$
declare v_project public.workstep_projects;
begin
  select * into v_project from public.workstep_projects where id = p_project_id;
  perform app.workstep_require(v_project.workspace_id, 'editor');
  return app.workstep_take_items(v_project, p_items);
end $$;

select app.offer('public.workstep_add_items(uuid,jsonb)', 'authenticated');

create or replace function public.workstep_take_call(p_webhook_id uuid, p_items jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_hook public.workstep_webhooks;
  v_project public.workstep_projects;
  v_count int;
begin
  update public.workstep_webhooks set
    minute = date_trunc('minute', now()), calls = case when minute = date_trunc('minute', now()) then calls + 1 else 1 end
  where id = p_webhook_id and direction = 'incoming' and is_active returning * into v_hook;
  if v_hook.id is null then return null; end if;
  if v_hook.calls > 60 then return '{"is_over": true}'; end if;
  select * into v_project from public.workstep_projects
  where workspace_id = v_hook.workspace_id and status = 'active' and id = coalesce(v_hook.project_id, id)
  order by updated_at desc, id limit 1;
  perform set_config('app.actor', v_hook.name, true);
  v_count := app.workstep_take_items(v_project, p_items);
  insert into public.webhook_deliveries (app, workspace_id, webhook_id, event, payload, status, status_code, delivered_at)
  values ('workstep', v_hook.workspace_id, v_hook.id, 'incoming', jsonb_build_object('tasks', v_count), 'delivered', 200, now());
  delete from public.webhook_deliveries where webhook_id = v_hook.id and created_at < now() - interval '30 days';
  perform set_config('app.actor', '', true);
  return jsonb_build_object('created', v_count, 'project', v_project.name);
end $$;

select app.offer('public.workstep_take_call(uuid,jsonb)', 'service_role');

create or replace function app.workstep_count_failures() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.workstep_webhooks set failure_count = case new.status when 'failed' then failure_count + 1 else 0 end
  where id = new.webhook_id and (new.status = 'failed' or failure_count > 0);
  return null;
end $$;

create or replace function app.workstep_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable set search_path = '' as $$
  select not p_write or not exists (
    select from unnest(p_paths) path join public.workstep_attachments a
      on a.workspace_id::text = split_part(path, '/', 1) and path = a.workspace_id || '/workstep/' || a.file_key)
$$;

create or replace function app.workstep_fits(p_config jsonb, p_key text, p_value text) returns boolean
language sql immutable set search_path = '' as $$
  select case jsonb_typeof(p_config -> p_key) when 'null' then p_value is null when 'array' then p_config -> p_key ? coalesce(p_value, '')
    else coalesce(nullif(p_config ->> p_key, '') = p_value, nullif(p_config ->> p_key, '') is null) end
$$;

create or replace function app.workstep_start_rules(p_task public.workstep_tasks, p_trigger text, p_from text default null, p_to text default null)
returns void language sql security definer set search_path = '' as $$
  select app.workstep_start_rule(a, p_task)
  from public.workstep_automations a join public.workstep_projects p on p.id = a.project_id and p.status = 'active'
  where a.project_id = p_task.project_id and a.trigger_type = p_trigger and a.is_active
    and case p_trigger
      when 'task_completed' then a.trigger_config -> 'subtask_only' is distinct from 'true' or p_task.parent_task_id is not null
      when 'task_moved_to_section' then app.workstep_fits(a.trigger_config, 'section_id', p_to)
      when 'task_created' then true
      when 'comment_added' then true
      else app.workstep_fits(a.trigger_config, 'from', p_from) and app.workstep_fits(a.trigger_config, 'to', p_to) end
$$;

create or replace function app.workstep_start_rule(p_rule public.workstep_automations, p_task public.workstep_tasks) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  -- Rules that set each other off come to rest.
  v_round constant int := coalesce(nullif(current_setting('app.round', true), '')::int + 1, 0);
begin
  if v_round > 5 or app.workstep_is_quiet() then return; end if;
  insert into public.workstep_automation_logs (workspace_id, project_id, automation_id, task_id, task_title, round)
  values (p_rule.workspace_id, p_rule.project_id, p_rule.id, p_task.id, p_task.title, v_round) returning id into v_id;
  perform public.schedule_work('workstep-rule', jsonb_build_object('run_id', v_id, 'lane', p_task.id), now(), null);
end $$;

create or replace function public.workstep_settle_rule(p_run_id uuid, p_stood_at text, p_acts boolean, p_move jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.workstep_automation_logs;
  v_rule public.workstep_automations;
  v_task public.workstep_tasks;
  v_config jsonb;
  v_error text := p_move ->> 'error';
begin
  select * into v_run from public.workstep_automation_logs where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into v_rule from public.workstep_automations where id = v_run.automation_id;
  v_config := v_rule.action_config;
  select * into v_task from public.workstep_tasks where id = v_run.task_id and deleted_at is null;
  perform set_config('app.round', v_run.round::text, true);
  perform set_config('app.actor', v_rule.name, true);
  if p_acts then
    begin
      if v_task.id is null then raise exception 'The task is no longer there.'; end if;
      case v_rule.action_type
        when 'set_status' then
          update public.workstep_tasks set status = coalesce(v_config ->> 'status', status) where id = v_task.id;
        when 'set_priority' then
          update public.workstep_tasks set priority = coalesce(v_config ->> 'priority', priority) where id = v_task.id;
        when 'set_assignee' then
          if nullif(v_config ->> 'assignee_id', '') is null then raise exception 'The rule doesn’t say who gets the task.'; end if;
          update public.workstep_tasks set assignee_id = (v_config ->> 'assignee_id')::uuid where id = v_task.id;
        when 'move_to_section' then
          if not exists (select from public.workstep_sections where id::text = v_config ->> 'section_id' and project_id = v_task.project_id) then
            raise exception 'The rule’s section is no longer there.';
          end if;
          update public.workstep_tasks set section_id = (v_config ->> 'section_id')::uuid, position = coalesce((
            select max(position) + 1000 from public.workstep_tasks
            where coalesce(parent_task_id, section_id, project_id)::text = v_config ->> 'section_id'), 1000)
          where id = v_task.id and section_id::text is distinct from v_config ->> 'section_id';
        when 'add_label' then
          insert into public.workstep_task_labels (task_id, label_id, workspace_id)
          select v_task.id, id, workspace_id from public.workstep_labels where id::text = v_config ->> 'label_id' and workspace_id = v_task.workspace_id
          on conflict do nothing;
        when 'add_comment' then
          insert into public.workstep_comments (workspace_id, task_id, user_id, rule_name, content)
          values (v_task.workspace_id, v_task.id, null, v_rule.name, v_config ->> 'content');
        when 'mark_complete' then
          if v_config ->> 'target' = 'parent' then
            update public.workstep_tasks t set status = 'done' where id = v_task.parent_task_id and not is_completed and not exists (
              select from public.workstep_tasks s where s.parent_task_id = t.id and not s.is_completed and s.deleted_at is null);
          else
            update public.workstep_tasks set status = 'done' where id = v_task.id and not is_completed;
          end if;
        when 'set_due_date' then
          update public.workstep_tasks set due_date = (now() at time zone 'UTC')::date + coalesce(app.workstep_days(v_config ->> 'days'), 0)
          where id = v_task.id;
      end case;
    exception when others then
      v_error := sqlerrm;
    end;
  end if;
  perform set_config('app.round', '', true);
  perform set_config('app.actor', '', true);

  update public.workstep_automation_logs set
    step = p_move ->> 'next', message = v_error, executed_at = now(), due_at = coalesce((p_move ->> 'due_at')::timestamptz, now()),
    status = case when v_error is not null then 'failed' when p_move ->> 'next' is null then 'completed' else status end
  where id = p_run_id;
  if v_error is not null and not exists (
    select from public.workstep_notifications where user_id = v_rule.created_by and type = 'failed' and not is_read and title = format('“%s” failed', v_rule.name))
  then
    perform app.workstep_notify(v_rule.created_by, v_rule.workspace_id, 'failed', format('“%s” failed', v_rule.name), v_error, v_rule.project_id, null, v_task.id);
  end if;
end $$;

select app.offer('public.workstep_settle_rule(uuid,text,boolean,jsonb)', 'service_role');

create or replace function app.workstep_guard_comment() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    new.user_id := auth.uid();
    new.rule_name := null;
    new.reactions := '{}';
    return new;
  end if;
  if new.user_id is distinct from old.user_id or new.rule_name is distinct from old.rule_name or new.reactions <> old.reactions
    or new.parent_id is distinct from old.parent_id or new.content <> old.content and old.user_id is distinct from auth.uid()
  then
    raise exception 'Only its author can change this comment.' using errcode = '42501';
  end if;
  new.is_edited := old.is_edited or new.content <> old.content;
  return new;
end $$;

create or replace function app.workstep_follow_comment() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_task public.workstep_tasks;
begin
  select * into v_task from public.workstep_tasks where id = new.task_id;
  perform app.workstep_log(new.workspace_id, v_task.project_id, new.task_id, 'comment_added', null, null, new.content, v_task.title);
  perform app.workstep_notify(p.user_id, new.workspace_id, case when p.is_named then 'mention' else 'comment' end,
    case when p.is_named then 'You were mentioned' else 'New comment: ' || left(v_task.title, 200) end,
    left(new.content, 200), v_task.project_id, new.user_id, new.task_id)
  from (
    select m.user_id, coalesce(f.display_name, '') <> '' and strpos(lower(new.content), '@' || lower(f.display_name)) > 0 as is_named
    from public.workspace_members m left join public.profiles f on f.user_id = m.user_id where m.workspace_id = new.workspace_id
  ) p
  where p.is_named or p.user_id = v_task.assignee_id
    or exists (select from public.workstep_task_watchers w where w.task_id = new.task_id and w.user_id = p.user_id);
  perform app.workstep_tell(v_task, 'comment.added', jsonb_build_object('comment', jsonb_build_object('id', new.id, 'content', new.content)));
  perform app.workstep_start_rules(v_task, 'comment_added');
  return null;
end $$;

create or replace function public.workstep_react(p_comment_id uuid, p_emoji text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_comment public.workstep_comments;
  v_own constant jsonb := to_jsonb(auth.uid());
  v_given jsonb;
begin
  select * into v_comment from public.workstep_comments where id = p_comment_id for update;
  perform app.workstep_require(v_comment.workspace_id, 'editor');
  if length(p_emoji) not between 1 and 20 then raise exception 'This is no reaction.' using errcode = 'PT422'; end if;
  v_given := app.list(v_comment.reactions -> p_emoji);
  v_given := case when v_given @> v_own then v_given - (auth.uid()::text) else v_given || v_own end;
  update public.workstep_comments set
    reactions = case when v_given = '[]' then reactions - p_emoji else reactions || jsonb_build_object(p_emoji, v_given) end
  where id = p_comment_id returning reactions into v_given;
  return v_given;
end $$;

select app.offer('public.workstep_react(uuid,text)', 'authenticated');

create or replace function app.workstep_is_quiet() returns boolean language sql stable set search_path = '' as $$
  select coalesce(current_setting('app.is_quiet', true), '') = 'on'
$$;

create or replace function app.workstep_name_of(p_user_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce(nullif(display_name, ''), split_part(email, '@', 1)) from public.profiles where user_id = p_user_id
$$;

create or replace function app.workstep_complete_task() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_new constant boolean := tg_op = 'INSERT';
  v_was_done constant boolean := not v_is_new and old.is_completed;
  v_section text;
begin
  if v_is_new then
    select workspace_id into new.workspace_id from public.workstep_projects where id = new.project_id;
    if new.workspace_id is null then raise exception 'This project is no longer there.' using errcode = 'PT404'; end if;
    new.actual_hours := null;
  elsif new.project_id <> old.project_id then
    raise exception 'This task stays in its project.' using errcode = '42501';
  elsif pg_trigger_depth() = 1 then
    new.label_ids := old.label_ids;
    new.actual_hours := old.actual_hours;
  end if;
  if new.parent_task_id is not null and (v_is_new or new.parent_task_id is distinct from old.parent_task_id) and not exists (
    select from public.workstep_tasks where id = new.parent_task_id and project_id = new.project_id and parent_task_id is null and id <> new.id)
  then
    raise exception 'A subtask belongs to a task of the same project.' using errcode = 'PT422';
  end if;
  if new.assignee_id is not null and (v_is_new or new.assignee_id is distinct from old.assignee_id) and not exists (
    select from public.workspace_members where workspace_id = new.workspace_id and user_id = new.assignee_id)
  then
    raise exception 'This person isn’t in the workspace.' using errcode = 'PT422';
  end if;
  -- What was ended meanwhile lets go of the task.
  if new.sprint_id is not null and (v_is_new or new.sprint_id is distinct from old.sprint_id) then
    new.sprint_id := (select id from public.workstep_sprints where id = new.sprint_id and project_id = new.project_id);
  end if;
  if new.milestone_id is not null and (v_is_new or new.milestone_id is distinct from old.milestone_id) then
    new.milestone_id := (select id from public.workstep_milestones where id = new.milestone_id and project_id = new.project_id);
  end if;

  if v_is_new then
    if new.is_completed then new.status := 'done'; end if;
    if new.status = 'todo' and new.section_id is not null and new.parent_task_id is null then
      select status into v_section from public.workstep_sections where id = new.section_id and project_id = new.project_id;
      new.status := coalesce(v_section, new.status);
    end if;
  elsif new.status <> old.status then
    null;
  elsif new.is_completed <> old.is_completed then
    new.status := case when new.is_completed then 'done' when old.status = 'done' then 'todo' else old.status end;
  elsif new.section_id is distinct from old.section_id and new.parent_task_id is null then
    select status into v_section from public.workstep_sections where id = new.section_id and project_id = new.project_id;
    new.status := coalesce(v_section, new.status);
  end if;
  new.is_completed := new.status = 'done';
  new.completed_at := case when not new.is_completed then null when v_was_done then old.completed_at else now() end;

  if new.recurrence_rule is null or jsonb_typeof(new.recurrence_rule) = 'null' then
    new.recurrence_rule := null;
    new.is_recurring := false;
  elsif not new.is_recurring then
    new.recurrence_rule := null;
  end if;
  -- The rule moves along to the next task. So reopening this one doubles nothing.
  if new.is_completed and not v_was_done and new.is_recurring and not v_is_new and new.deleted_at is null then
    if app.workstep_repeat(new, old) then
      new.is_recurring := false;
      new.recurrence_rule := null;
    end if;
  end if;
  return new;
end $$;

create or replace function app.workstep_log(
  p_workspace_id uuid, p_project_id uuid, p_task_id uuid, p_action text, p_field text, p_old text, p_new text, p_title text
) returns void language sql security definer set search_path = '' as $$
  insert into public.workstep_activity_log (workspace_id, project_id, task_id, user_id, action, field_changed, old_value, new_value, metadata)
  values (p_workspace_id, p_project_id, p_task_id, case when coalesce(current_setting('app.actor', true), '') = '' then auth.uid() end,
    p_action, nullif(p_field, ''), nullif(left(p_old, 500), ''), nullif(left(p_new, 500), ''),
    jsonb_strip_nulls(jsonb_build_object('task_title', p_title,
      'user_name', coalesce(nullif(current_setting('app.actor', true), ''), app.workstep_name_of(auth.uid())))))
$$;

create or replace function app.workstep_notify(
  p_user_id uuid, p_workspace_id uuid, p_type text, p_title text, p_message text, p_project_id uuid, p_author uuid, p_task_id uuid
) returns void language sql security definer set search_path = '' as $$
  insert into public.workstep_notifications (user_id, workspace_id, type, title, message, project_id, task_id)
  select m.user_id, m.workspace_id, p_type, p_title, coalesce(p_message, ''),
    coalesce(p_project_id, (select project_id from public.workstep_tasks where id = p_task_id)), p_task_id
  from public.workspace_members m
  where m.user_id = p_user_id and m.workspace_id = p_workspace_id and m.user_id is distinct from p_author
$$;

create or replace function app.workstep_tell(p_task public.workstep_tasks, p_event text, p_more jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_data constant jsonb := jsonb_build_object('task', jsonb_build_object(
    'id', p_task.id, 'project_id', p_task.project_id, 'title', p_task.title, 'status', p_task.status, 'priority', p_task.priority,
    'assignee_id', p_task.assignee_id, 'due_date', p_task.due_date, 'is_completed', p_task.is_completed)) || p_more;
  v_project uuid;
begin
  foreach v_project in array array[p_task.project_id, null] loop
    perform app.tell_webhooks('workstep', p_task.workspace_id, p_event, v_data,
      jsonb_build_object('workspace_id', p_task.workspace_id, 'project_id', v_project, 'direction', 'outgoing'));
  end loop;
end $$;

create or replace function app.workstep_follow_new_task() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.label_ids <> '{}' then
    insert into public.workstep_task_labels (task_id, label_id, workspace_id)
    select new.id, id, new.workspace_id from public.workstep_labels where id = any (new.label_ids) and workspace_id = new.workspace_id
    on conflict do nothing;
  end if;
  if app.workstep_is_quiet() then return null; end if;
  if new.parent_task_id is null then
    perform app.workstep_log(new.workspace_id, new.project_id, new.id, 'task_created', null, null, new.title, new.title);
  end if;
  perform app.workstep_notify(new.assignee_id, new.workspace_id, 'assigned', 'A task is yours now', new.title, new.project_id, auth.uid(), new.id);
  perform app.workstep_tell(new, 'task.created');
  perform app.workstep_start_rules(new, 'task_created');
  return null;
end $$;

create or replace function app.workstep_follow_task() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_old constant jsonb := to_jsonb(old);
  v_new constant jsonb := to_jsonb(new);
  v_changed text[];
  v_field text;
  v_is_done constant boolean := new.is_completed and not old.is_completed;
begin
  if (new.deleted_at is null) <> (old.deleted_at is null) then
    update public.workstep_tasks set deleted_at = new.deleted_at
    where parent_task_id = new.id and deleted_at is not distinct from old.deleted_at;
    if new.deleted_at is not null and new.parent_task_id is null then
      perform app.workstep_log(new.workspace_id, new.project_id, new.id, 'task_deleted', null, null, new.title, new.title);
    end if;
    if new.deleted_at is not null then perform app.workstep_tell(new, 'task.deleted'); end if;
    return null;
  end if;

  v_changed := array(
    select f from unnest('{title,status,priority,assignee_id,section_id,due_date,start_date,estimated_hours,is_completed,description}'::text[]) f
    where v_old -> f is distinct from v_new -> f);
  if v_changed = '{}' then return null; end if;
  insert into public.workstep_task_history (workspace_id, task_id, field, old_value, new_value, changed_by)
  select new.workspace_id, new.id, f, left(v_old ->> f, 500), left(v_new ->> f, 500), auth.uid() from unnest(v_changed) f;
  if app.workstep_is_quiet() then return null; end if;

  foreach v_field in array v_changed loop
    continue when v_field = 'is_completed' or v_field = 'status' and v_is_done;
    perform app.workstep_log(new.workspace_id, new.project_id, new.id,
      case v_field when 'status' then 'status_changed' when 'priority' then 'priority_changed' when 'assignee_id' then 'assignee_changed' else 'task_updated' end,
      case v_field when 'assignee_id' then 'assignee' else v_field end,
      case v_field when 'assignee_id' then coalesce(app.workstep_name_of(old.assignee_id), 'Unassigned') when 'description' then null
        when 'section_id' then (select name from public.workstep_sections where id = old.section_id) else v_old ->> v_field end,
      case v_field when 'assignee_id' then coalesce(app.workstep_name_of(new.assignee_id), 'Unassigned') when 'description' then null
        when 'section_id' then (select name from public.workstep_sections where id = new.section_id) else v_new ->> v_field end, new.title);
  end loop;
  if v_is_done then
    perform app.workstep_log(new.workspace_id, new.project_id, new.id, 'task_completed', null, null, new.title, new.title);
  end if;

  if new.assignee_id is distinct from old.assignee_id then
    perform app.workstep_notify(new.assignee_id, new.workspace_id, 'assigned', 'A task is yours now', new.title, new.project_id, auth.uid(), new.id);
  end if;
  if new.status <> old.status or new.due_date is distinct from old.due_date then
    perform app.workstep_notify(w.user_id, new.workspace_id, 'watched',
      case when v_is_done then 'A task that you watch is done' when new.status <> old.status then 'A task that you watch moved on'
        else 'A task that you watch has another due date' end,
      new.title, new.project_id, auth.uid(), new.id)
    from public.workstep_task_watchers w where w.task_id = new.id;
  end if;

  perform app.workstep_tell(new, 'task.updated', jsonb_build_object('changed', to_jsonb(v_changed)));
  if v_is_done then perform app.workstep_tell(new, 'task.completed'); end if;
  if new.status <> old.status then
    perform app.workstep_tell(new, 'status.changed', jsonb_build_object('from', old.status));
    perform app.workstep_start_rules(new, 'status_changed', old.status, new.status);
  end if;
  if v_is_done then perform app.workstep_start_rules(new, 'task_completed'); end if;
  if new.priority <> old.priority then perform app.workstep_start_rules(new, 'priority_changed', old.priority, new.priority); end if;
  if new.assignee_id is distinct from old.assignee_id then
    perform app.workstep_start_rules(new, 'assignee_changed', old.assignee_id::text, new.assignee_id::text);
  end if;
  if new.section_id is distinct from old.section_id and new.section_id is not null then
    perform app.workstep_start_rules(new, 'task_moved_to_section', old.section_id::text, new.section_id::text);
  end if;
  return null;
end $$;

create or replace function app.workstep_copy_labels() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_task_id constant uuid := coalesce(new.task_id, old.task_id);
begin
  update public.workstep_tasks t set label_ids = l.ids
  from (select coalesce(array_agg(label_id order by label_id), '{}') as ids from public.workstep_task_labels where task_id = v_task_id) l
  where t.id = v_task_id and t.label_ids <> l.ids;
  return null;
end $$;

create or replace function app.workstep_count_hours() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.workstep_tasks t set actual_hours = (
    select round(sum(duration_minutes) / 60.0, 2) from public.workstep_time_entries where task_id = t.id)
  where t.id in (new.task_id, old.task_id);
  return null;
end $$;

create or replace function app.workstep_room(
  p_task_id uuid, p_project_id uuid, p_list uuid, p_wanted double precision, p_above uuid, p_below uuid
) returns double precision language plpgsql security definer set search_path = '' as $$
declare
  v_above public.workstep_tasks;
  v_below public.workstep_tasks;
  v_room double precision;
begin
  perform pg_advisory_xact_lock(hashtextextended('workstep ' || p_list, 0));
  for v_try in 1..2 loop
    select * into v_above from public.workstep_tasks
    where id = p_above and id <> p_task_id and project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list;
    if v_above.id is null then
      select * into v_below from public.workstep_tasks
      where id = p_below and id <> p_task_id and project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list;
    end if;
    if v_above.id is null and v_below.id is null then
      -- Its neighbours have left, or nobody named them: then it only mustn't stand in another's place.
      select * into v_above from public.workstep_tasks
      where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list and position = p_wanted and id <> p_task_id
      order by id desc limit 1;
      if v_above.id is null then return p_wanted; end if;
    end if;
    if v_above.id is not null then
      select * into v_below from public.workstep_tasks
      where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list and (position, id) > (v_above.position, v_above.id)
        and id <> p_task_id
      order by position, id limit 1;
    else
      select * into v_above from public.workstep_tasks
      where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list and (position, id) < (v_below.position, v_below.id)
        and id <> p_task_id
      order by position desc, id desc limit 1;
    end if;
    v_room := case
      when coalesce(p_wanted > v_above.position, true) and coalesce(p_wanted < v_below.position, true) then p_wanted
      when v_below.id is null then v_above.position + 1000
      when v_above.id is null then v_below.position - 500
      else (v_above.position + v_below.position) / 2 end;
    if coalesce(v_room > v_above.position, true) and coalesce(v_room < v_below.position, true) then return v_room; end if;
    update public.workstep_tasks t set position = n.n * 1000
    from (select id, row_number() over (order by position, id) as n from public.workstep_tasks
      where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list and id <> p_task_id) n
    where t.id = n.id;
  end loop;
  return v_room;
end $$;

create or replace function public.workstep_read_tasks(p_project_id uuid, p_ids uuid[] default null, p_first int default null) returns json
language sql stable set search_path = '' as $$
  select coalesce(json_agg(json_strip_nulls(json_build_object(
    'id', id, 'title', title, 'section_id', section_id, 'parent_task_id', parent_task_id, 'position', position,
    'status', nullif(status, 'todo'), 'priority', nullif(priority, 'none'), 'is_completed', nullif(is_completed, false), 'completed_at', completed_at,
    'due_date', due_date, 'start_date', start_date, 'assignee_id', assignee_id, 'estimated_hours', estimated_hours, 'actual_hours', actual_hours,
    'is_recurring', nullif(is_recurring, false), 'recurrence_rule', recurrence_rule, 'sprint_id', sprint_id, 'milestone_id', milestone_id,
    'field_values', nullif(field_values, '{}'), 'label_ids', nullif(label_ids, '{}'), 'deleted_at', deleted_at,
    'created_by', created_by, 'created_at', created_at, 'updated_at', updated_at))), '[]')
  from (
    select * from public.workstep_tasks where project_id = p_project_id and (p_ids is null or id = any (p_ids))
    order by case when p_first is not null then position end limit p_first
  ) t
$$;

select app.offer('public.workstep_read_tasks(uuid,uuid[],integer)', 'authenticated');

create or replace function public.workstep_change_tasks(
  p_project_id uuid, p_change_id uuid, p_change jsonb, p_author uuid, p_writer text default ''
) returns jsonb language plpgsql set search_path = '' as $$
declare
  v_outcome jsonb := app.begin_change(p_change_id, p_author);
  v_changed jsonb := coalesce(p_change -> 'changed', '{}');
  v_places constant jsonb := coalesce(p_change #> '{along,places}', '{}');
  v_task public.workstep_tasks;
  v_list uuid;
  v record;
begin
  if v_outcome is not null then return v_outcome; end if;
  if p_change #> '{along,is_import}' = 'true' then perform set_config('app.is_quiet', 'on', true); end if;
  -- In one order for everyone, or two people would wait for each other.
  perform from public.workstep_tasks
  where project_id = p_project_id and id = any (array(select key::uuid from jsonb_object_keys(v_changed) key)) order by id for update;

  for v in
    select c.key::uuid as id, c.value as fields, n from jsonb_each(v_changed) c
    left join lateral (select (v_places #>> array[c.key, 'n'])::int as n) p on true
    where c.value ? 'position' order by n nulls first, c.key
  loop
    select * into v_task from public.workstep_tasks where id = v.id and project_id = p_project_id;
    continue when v_task.id is null;
    v_list := coalesce(v_task.parent_task_id,
      case when v.fields ? 'section_id' then (v.fields ->> 'section_id')::uuid else v_task.section_id end, p_project_id);
    update public.workstep_tasks set
      section_id = case when v.fields ? 'section_id' then (v.fields ->> 'section_id')::uuid else section_id end,
      position = app.workstep_room(v.id, p_project_id, v_list, (v.fields ->> 'position')::double precision,
        app.as_id(v_places #>> array[v.id::text, 'above']), app.as_id(v_places #>> array[v.id::text, 'below']))
    where id = v.id;
    v_changed := jsonb_set(v_changed, array[v.id::text], v.fields - 'position' - 'section_id');
  end loop;

  for v in
    select c.key::uuid as id, f.key as field, f.value from jsonb_each(v_changed) c, jsonb_each(c.value) f
    where f.key like 'label.%' or f.key like 'field.%'
  loop
    continue when not exists (select from public.workstep_tasks where id = v.id and project_id = p_project_id);
    if v.field like 'field.%' then
      update public.workstep_tasks set field_values = jsonb_strip_nulls(field_values || jsonb_build_object(substr(v.field, 7), v.value)) where id = v.id;
    elsif v.value = 'true' then
      insert into public.workstep_task_labels (task_id, label_id, workspace_id)
      select v.id, l.id, l.workspace_id from public.workstep_labels l where l.id::text = substr(v.field, 7)
      on conflict do nothing;
    else
      delete from public.workstep_task_labels where task_id = v.id and label_id::text = substr(v.field, 7);
    end if;
  end loop;

  v_outcome := public.change_kept_rows('workstep_tasks', p_project_id, null, p_change || jsonb_build_object('changed', v_changed), p_author, p_writer);
  perform set_config('app.is_quiet', '', true);
  return app.end_change(p_change_id, v_outcome);
end $$;

select app.offer('public.workstep_change_tasks(uuid,uuid,jsonb,uuid,text)', 'authenticated');

create or replace function app.workstep_days(p_text text) returns int language sql immutable set search_path = '' as $$
  select case when p_text ~ '^\d{1,4}$' then p_text::int end
$$;

create or replace function app.workstep_next_date(p_rule jsonb, p_from date, p_today date) returns date
language plpgsql immutable set search_path = '' as $$
declare
  v_frequency constant text := coalesce(p_rule ->> 'frequency', 'weekly');
  v_count constant int := greatest(coalesce(app.workstep_days(p_rule ->> 'interval'), 1), 1);
  v_anchor constant int := coalesce(nullif(app.workstep_days(p_rule ->> 'day_of_month'), 0), extract(day from p_from)::int);
  v_days constant int[] := array(
    select distinct app.workstep_days(d) from jsonb_array_elements_text(app.list(p_rule -> 'days_of_week')) d
    where app.workstep_days(d) between 0 and 6);
  v_date date := p_from;
begin
  if p_rule -> 'paused' = 'true' then return null; end if;
  loop
    v_date := case v_frequency
      when 'daily' then app.next_run_date(v_date, 'daily', v_count, v_anchor)
      when 'custom' then app.next_run_date(v_date, 'daily', v_count, v_anchor)
      when 'biweekly' then app.next_run_date(v_date, 'weekly', 2, v_anchor)
      when 'monthly' then app.next_run_date(v_date, 'monthly', v_count, v_anchor)
      when 'quarterly' then app.next_run_date(v_date, 'quarterly', 1, v_anchor)
      when 'yearly' then app.next_run_date(v_date, 'yearly', v_count, v_anchor)
      else app.next_run_date(v_date, 'weekly', v_count, v_anchor, v_days) end;
    exit when v_date > p_today or v_date > p_from + 40000;
  end loop;
  return case when v_date <= coalesce((app.read_moment(p_rule ->> 'end_date') at time zone 'UTC')::date, 'infinity') then v_date end;
end $$;

create or replace function app.workstep_repeat(p_task public.workstep_tasks, p_before public.workstep_tasks) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := (now() at time zone 'UTC')::date;
  v_from constant date := coalesce(p_task.due_date, v_today);
  v_next constant date := app.workstep_next_date(p_task.recurrence_rule, v_from, v_today);
  v_rule jsonb := p_task.recurrence_rule;
  -- Dragged to "Done", it goes on where it came from.
  v_section uuid := p_before.section_id;
  v_id uuid;
begin
  if v_next is null then return false; end if;
  -- From the 31st on, a short month would shorten all that follow.
  if v_rule ->> 'frequency' in ('monthly', 'quarterly', 'yearly') and extract(day from v_from) > 28 and not v_rule ? 'day_of_month' then
    v_rule := v_rule || jsonb_build_object('day_of_month', extract(day from v_from)::int);
  end if;
  if exists (select from public.workstep_sections where id = v_section and status = 'done') then
    select id into v_section from public.workstep_sections
    where project_id = p_task.project_id and status is distinct from 'done' order by position, id limit 1;
  end if;
  insert into public.workstep_tasks (workspace_id, project_id, section_id, parent_task_id, title, description, priority, due_date, start_date,
    assignee_id, estimated_hours, position, is_recurring, recurrence_rule, field_values, label_ids, created_by)
  values (p_task.workspace_id, p_task.project_id, v_section, p_task.parent_task_id, p_task.title, p_task.description, p_task.priority, v_next,
    v_next - (v_from - p_task.start_date), p_task.assignee_id, p_task.estimated_hours,
    coalesce((select max(position) from public.workstep_tasks
      where coalesce(parent_task_id, section_id, project_id) = coalesce(p_task.parent_task_id, v_section, p_task.project_id)), 0) + 1000,
    true, v_rule, p_task.field_values, p_task.label_ids, p_before.created_by)
  returning id into v_id;
  insert into public.workstep_tasks (workspace_id, project_id, section_id, parent_task_id, title, description, priority,
    assignee_id, estimated_hours, position, field_values, label_ids, created_by)
  select workspace_id, project_id, v_section, v_id, title, description, priority, assignee_id, estimated_hours, position, field_values, label_ids, created_by
  from public.workstep_tasks where parent_task_id = p_task.id and deleted_at is null;
  insert into public.workstep_task_watchers (workspace_id, task_id, user_id)
  select workspace_id, v_id, user_id from public.workstep_task_watchers where task_id = p_task.id;
  return true;
end $$;

create or replace function public.workstep_dependencies(p_project_id uuid)
returns table (id uuid, task_id uuid, depends_on_task_id uuid, dependency_type text, created_by uuid, is_open boolean, waiting_title text, blocker_title text)
language sql stable set search_path = '' as $$
  select d.id, d.task_id, d.depends_on_task_id, d.dependency_type, d.created_by, not b.is_completed, t.title, b.title
  from public.workstep_task_dependencies d
  join public.workstep_tasks t on t.id = d.task_id and t.deleted_at is null
  join public.workstep_tasks b on b.id = d.depends_on_task_id and b.deleted_at is null
  where t.project_id = p_project_id or b.project_id = p_project_id
  order by d.created_at, d.id
$$;

select app.offer('public.workstep_dependencies(uuid)', 'authenticated');

create or replace function public.workstep_add_dependency(p_task_id uuid, p_depends_on_task_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_task public.workstep_tasks;
  v_id uuid;
begin
  select * into v_task from public.workstep_tasks where id = p_task_id and deleted_at is null;
  perform app.workstep_require(v_task.workspace_id, 'editor');
  if p_task_id = p_depends_on_task_id then
    raise exception 'A task cannot depend on itself' using errcode = 'PT422';
  elsif not exists (select from public.workstep_tasks where id = p_depends_on_task_id and workspace_id = v_task.workspace_id and deleted_at is null) then
    raise exception 'This task is no longer there.' using errcode = 'PT404';
  end if;
  -- Two people who add at the same moment could otherwise close a circle.
  perform pg_advisory_xact_lock(hashtextextended('workstep dependencies ' || v_task.workspace_id, 0));
  if exists (select from public.workstep_task_dependencies where task_id = p_task_id and depends_on_task_id = p_depends_on_task_id) then
    raise exception 'Dependency already exists' using errcode = 'PT409';
  elsif exists (
    with recursive reached (id) as (
      select p_depends_on_task_id
      union
      select d.depends_on_task_id from reached r join public.workstep_task_dependencies d on d.task_id = r.id
    ) select from reached where id = p_task_id)
  then
    raise exception 'Circular dependency detected' using errcode = 'PT409';
  end if;
  insert into public.workstep_task_dependencies (workspace_id, project_id, task_id, depends_on_task_id, created_by)
  values (v_task.workspace_id, v_task.project_id, p_task_id, p_depends_on_task_id, auth.uid()) returning id into v_id;
  return v_id;
end $$;

select app.offer('public.workstep_add_dependency(uuid,uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger complete before insert or update on public.workstep_projects
  for each row execute function app.workstep_complete_project();
create trigger plan_days after insert on public.workstep_projects
  for each row execute function app.workstep_plan_days();

do $$
declare v_table regclass;
begin
  foreach v_table in array '{public.workstep_sections,public.workstep_sprints,public.workstep_milestones,public.workstep_custom_fields,public.workstep_views,public.workstep_automations,public.workstep_task_labels,public.workstep_comments,public.workstep_attachments,public.workstep_task_watchers,public.workstep_time_entries}'::regclass[] loop
    execute format('create trigger belong before insert or update on %s for each row execute function app.workstep_belong()', v_table);
  end loop;
end $$;

create trigger complete before insert or update on public.workstep_sections
  for each row execute function app.workstep_complete_section();
create trigger follow after insert or delete on public.workstep_sections
  for each row execute function app.workstep_follow_section();

create trigger complete before insert or update on public.workstep_tasks
  for each row execute function app.workstep_complete_task();
create trigger follow_new after insert on public.workstep_tasks
  for each row execute function app.workstep_follow_new_task();
create trigger follow after update on public.workstep_tasks for each row
  when ((old.title, old.description, old.status, old.priority, old.assignee_id, old.section_id, old.due_date, old.start_date, old.estimated_hours, old.deleted_at)
    is distinct from (new.title, new.description, new.status, new.priority, new.assignee_id, new.section_id, new.due_date, new.start_date, new.estimated_hours, new.deleted_at))
  execute function app.workstep_follow_task();
create trigger copy_labels after insert or delete on public.workstep_task_labels
  for each row execute function app.workstep_copy_labels();

create trigger guard_comment before insert or update on public.workstep_comments
  for each row when (current_user = 'authenticated') execute function app.workstep_guard_comment();
create trigger follow after insert on public.workstep_comments
  for each row execute function app.workstep_follow_comment();
create trigger count_hours after insert or update or delete on public.workstep_time_entries
  for each row execute function app.workstep_count_hours();
create trigger count_failures after update of status on public.webhook_deliveries
  for each row when (new.app = 'workstep' and new.status <> old.status) execute function app.workstep_count_failures();

select app.open_folder('workstep', 'app.workstep_may_use_files');

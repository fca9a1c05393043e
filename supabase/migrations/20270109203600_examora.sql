-- Assessments: tests, the people who take them, what each answered, and what a team makes of it.

create table public.examora_team_members (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  user_id uuid not null references auth.users (id) on delete cascade,
  role text not null default 'reviewer' check (role in ('admin', 'manager', 'reviewer')),
  invited_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (workspace_id, user_id)
);
create index on public.examora_team_members (user_id, workspace_id);
create index on public.examora_team_members (invited_by) where invited_by is not null;

create table public.examora_settings (
  workspace_id uuid primary key references public.workspaces (id) on delete cascade,
  settings jsonb not null default '{}' check (jsonb_typeof(settings) = 'object' and length(settings::text) <= 20000),
  updated_by uuid references auth.users (id) on delete set null,
  updated_at timestamptz not null default now()
);
create index on public.examora_settings (updated_by) where updated_by is not null;

create table public.examora_tests (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  title text not null check (trim(title) <> '' and length(title) <= 300),
  description text check (length(description) <= 5000),
  category text not null default 'custom' check (length(category) <= 100),
  difficulty text not null default 'intermediate' check (length(difficulty) <= 100),
  duration_minutes int not null default 30 check (duration_minutes between 1 and 1440),
  passing_score numeric not null default 70 check (passing_score between 0 and 100),
  settings jsonb not null default '{}' check (jsonb_typeof(settings) = 'object' and length(settings::text) <= 20000),
  tags text[] not null default '{}' check (cardinality(tags) <= 100),
  -- Kept by the database.
  question_count int not null default 0,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.examora_tests (workspace_id, created_at desc);
create index on public.examora_tests (created_by) where created_by is not null;

create table public.examora_questions (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  -- Empty for a question of the bank. A test has copies of its own.
  test_id uuid references public.examora_tests (id) on delete cascade,
  in_bank boolean not null generated always as (test_id is null) stored,
  copied_from uuid references public.examora_questions (id) on delete set null,
  type text not null check (length(type) between 1 and 100),
  -- Candidates get this. What is right stands in the options and in the solution.
  content jsonb not null default '{"text": ""}' check (jsonb_typeof(content) = 'object' and length(content::text) <= 100000),
  points numeric not null default 1 check (points between 0 and 10000),
  difficulty text not null default 'intermediate' check (length(difficulty) <= 100),
  category text not null default 'general' check (length(category) <= 200),
  tags text[] not null default '{}' check (cardinality(tags) <= 100),
  position int not null default 0,
  explanation text check (length(explanation) <= 10000),
  -- For whoever grades what people write: a model answer, hidden cases, a rubric.
  solution jsonb not null default '{}' check (jsonb_typeof(solution) = 'object' and length(solution::text) <= 200000),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.examora_questions (workspace_id, position, created_at desc, id) where in_bank;
create index on public.examora_questions (workspace_id);
create index on public.examora_questions (test_id, position) where test_id is not null;
create index on public.examora_questions (copied_from) where copied_from is not null;
create index on public.examora_questions (created_by) where created_by is not null;

create table public.examora_question_options (
  id uuid primary key default gen_random_uuid(),
  question_id uuid not null references public.examora_questions (id) on delete cascade,
  label text not null check (length(label) <= 2000),
  is_correct boolean not null default false,
  position int not null default 0,
  -- Of a matrix row the place of its right column; of a number how far an answer may be off.
  solution text check (length(solution) <= 100)
);
create index on public.examora_question_options (question_id, position);

create table public.examora_assessments (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  title text not null check (trim(title) <> '' and length(title) <= 300),
  description text check (length(description) <= 5000),
  tests jsonb not null default '[]' check (jsonb_typeof(tests) = 'array' and length(tests::text) <= 20000),
  -- In minutes. Without one the tests' own minutes add up.
  time_limit int check (time_limit between 1 and 1440),
  passing_score numeric not null default 70 check (passing_score between 0 and 100),
  status text not null default 'draft' check (status in ('draft', 'active', 'closed', 'archived')),
  welcome_message text check (length(welcome_message) <= 10000),
  completion_message text check (length(completion_message) <= 10000),
  anti_cheat_settings jsonb not null default '{}' check (jsonb_typeof(anti_cheat_settings) = 'object' and length(anti_cheat_settings::text) <= 5000),
  branding jsonb not null default '{}' check (jsonb_typeof(branding) = 'object' and length(branding::text) <= 5000),
  invite_settings jsonb not null default '{}' check (jsonb_typeof(invite_settings) = 'object' and length(invite_settings::text) <= 20000),
  scheduled_start timestamptz,
  scheduled_end timestamptz,
  -- Whoever has this link tries the test, and nothing of it is stored.
  practice_code text unique,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  check (scheduled_end > scheduled_start)
);
create index on public.examora_assessments (workspace_id, created_at desc);
create index on public.examora_assessments (created_by) where created_by is not null;

-- What people were given who began at the same time: it stands still for them whatever is changed later.
create table public.examora_papers (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  assessment_id uuid not null references public.examora_assessments (id) on delete cascade,
  shown jsonb not null,
  -- What is right, what it counts and from where one passes. It never leaves the server with the questions.
  key jsonb not null,
  question_ids uuid[] not null,
  digest text not null,
  created_at timestamptz not null default now()
);
create index on public.examora_papers (assessment_id, digest);
create index on public.examora_papers (workspace_id);

create table public.examora_candidates (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  email text not null check (email ~ '^[^\s@<>,;"]+@[^\s@<>,;"]+$' and length(email) <= 254),
  notes text check (length(notes) <= 20000),
  tags text[] not null default '{}' check (cardinality(tags) <= 100),
  metadata jsonb not null default '{}' check (jsonb_typeof(metadata) = 'object' and length(metadata::text) <= 50000),
  status text not null default 'invited' check (status in ('invited', 'in_progress', 'completed', 'reviewed', 'hired', 'rejected')),
  -- Over all tests that were scored. Kept by the database.
  average_score numeric,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create unique index examora_candidates_once on public.examora_candidates (workspace_id, lower(email));
create index on public.examora_candidates (lower(email));
create index on public.examora_candidates (workspace_id, average_score desc nulls last, created_at desc, id);
create index on public.examora_candidates (workspace_id, created_at desc, id);
create index on public.examora_candidates (workspace_id, status, created_at desc, id);
create index on public.examora_candidates (created_by) where created_by is not null;

create table public.examora_invitations (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  assessment_id uuid not null references public.examora_assessments (id) on delete cascade,
  candidate_id uuid not null references public.examora_candidates (id) on delete cascade,
  -- Kept by the database as candidate and assessment have them, so that long lists are searched and sorted by them.
  candidate_name text not null default '',
  candidate_email text not null default '',
  assessment_title text not null default '',
  called text not null generated always as (candidate_name || ' · ' || assessment_title) stored,
  token text not null default left(replace(gen_random_uuid()::text, '-', ''), 24),
  status text not null default 'sent' check (status in ('sent', 'opened', 'started', 'completed', 'expired', 'revoked')),
  is_active boolean not null generated always as (status <> 'revoked') stored,
  -- Once the mail server has taken the letter.
  sent_at timestamptz,
  expires_at timestamptz,
  opened_at timestamptz,
  started_at timestamptz,
  completed_at timestamptz,
  paper_id uuid references public.examora_papers (id) on delete set null,
  -- The end of a running test. Empty where its time isn't limited.
  ends_at timestamptz,
  -- Given to everybody alike, as after an outage.
  extra_minutes int not null default 0 check (extra_minutes between 0 and 10000),
  ended_by text check (ended_by in ('candidate', 'time')),
  device text check (length(device) <= 200),
  seen_at timestamptz,
  score numeric,
  passed boolean,
  -- What a person made of the signals.
  risk_level text check (risk_level in ('low', 'medium', 'high', 'critical')),
  risk_status text check (risk_status in ('pending', 'reviewed', 'dismissed', 'confirmed')),
  risk_note text check (length(risk_note) <= 5000),
  risk_judged_by uuid references auth.users (id) on delete set null,
  risk_judged_at timestamptz,
  reminded_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
-- A second one would make a rehearsal of the first.
create unique index examora_invitations_open on public.examora_invitations (assessment_id, candidate_id) where status in ('sent', 'opened', 'started');
create index on public.examora_invitations (workspace_id, created_at desc, id);
create index on public.examora_invitations (workspace_id, status, created_at desc, id);
create index on public.examora_invitations (assessment_id, status);
create index on public.examora_invitations (candidate_id);
create index on public.examora_invitations (paper_id) where paper_id is not null;
create index on public.examora_invitations (ends_at) where status = 'started';
create index on public.examora_invitations (expires_at) where status in ('sent', 'opened');
create index on public.examora_invitations (workspace_id, risk_status) where risk_status is not null;
create index on public.examora_invitations (created_by) where created_by is not null;
create index on public.examora_invitations (risk_judged_by) where risk_judged_by is not null;

create table public.examora_responses (
  id uuid not null default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  invitation_id uuid not null references public.examora_invitations (id) on delete cascade,
  -- As its paper has it. The question itself may be gone.
  question_id uuid not null,
  answer jsonb not null check (length(answer::text) <= 200000),
  is_flagged boolean not null default false,
  -- The window that wrote it, and its how manieth answer to this question. The next one names what it replaces.
  writer text not null default '',
  step int not null default 0,
  -- Empty until a program or a person has judged it.
  points numeric,
  -- Waits for a person.
  awaits_grade boolean not null default false,
  claimed_by uuid references auth.users (id) on delete set null,
  claimed_at timestamptz,
  graded_by uuid references auth.users (id) on delete set null,
  graded_at timestamptz,
  grade_note text check (length(grade_note) <= 5000),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  primary key (invitation_id, question_id)
);
create unique index on public.examora_responses (id);
create index on public.examora_responses (workspace_id);
create index on public.examora_responses (question_id);
create index on public.examora_responses (workspace_id, question_id, id) where awaits_grade;
create index on public.examora_responses (graded_by) where graded_by is not null;
create index on public.examora_responses (claimed_by) where claimed_by is not null;

-- Answers that came after the end, or from a window that didn't know the latest one. They count once a person says so.
create table public.examora_late_answers (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  invitation_id uuid not null references public.examora_invitations (id) on delete cascade,
  question_id uuid not null,
  reason text not null check (reason in ('late', 'overtaken')),
  answer jsonb not null check (length(answer::text) <= 200000),
  taken_by uuid references auth.users (id) on delete set null,
  taken_at timestamptz,
  created_at timestamptz not null default now(),
  unique (invitation_id, question_id, reason)
);
create index on public.examora_late_answers (workspace_id, created_at desc);
create index on public.examora_late_answers (taken_by) where taken_by is not null;

-- Facts with their times. None of them ends a test.
create table public.examora_signals (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  invitation_id uuid not null references public.examora_invitations (id) on delete cascade,
  kind text not null check (kind in ('tab_switch', 'copy_paste', 'right_click', 'fullscreen_exit', 'device_switch')),
  at timestamptz not null default now(),
  seconds int,
  detail text check (length(detail) <= 300)
);
create index on public.examora_signals (invitation_id, at);
create index on public.examora_signals (workspace_id, kind);

create table public.examora_results (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  invitation_id uuid not null unique references public.examora_invitations (id) on delete cascade,
  assessment_id uuid not null references public.examora_assessments (id) on delete cascade,
  candidate_id uuid not null references public.examora_candidates (id) on delete cascade,
  candidate_name text not null default '',
  candidate_email text not null default '',
  assessment_title text not null default '',
  total_score numeric not null default 0,
  max_score numeric not null default 0,
  -- Empty where nothing of the test has a right answer.
  percentage numeric,
  passed boolean,
  -- The percentage reached in each test, by its title.
  section_scores jsonb not null default '{}',
  completed_at timestamptz not null default now(),
  reviewed_by uuid references auth.users (id) on delete set null,
  reviewed_at timestamptz,
  ai_summary text check (length(ai_summary) <= 20000),
  -- How many signals of each kind there were.
  anti_cheat_flags jsonb not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.examora_results (workspace_id, completed_at desc, id);
create index on public.examora_results (candidate_id);
create index on public.examora_results (assessment_id, completed_at desc);
create index on public.examora_results (workspace_id) where reviewed_by is null;
create index on public.examora_results (reviewed_by) where reviewed_by is not null;

create table public.examora_scorecards (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  candidate_id uuid not null references public.examora_candidates (id) on delete cascade,
  assessment_id uuid references public.examora_assessments (id) on delete cascade,
  reviewer_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  scores jsonb not null default '{}' check (jsonb_typeof(scores) = 'object' and length(scores::text) <= 5000),
  recommendation text check (recommendation in ('strong_hire', 'hire', 'neutral', 'no_hire', 'strong_no_hire')),
  strengths text check (length(strengths) <= 10000),
  concerns text check (length(concerns) <= 10000),
  notes text check (length(notes) <= 10000),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique nulls not distinct (candidate_id, assessment_id, reviewer_id)
);
create index on public.examora_scorecards (workspace_id, created_at desc);
create index on public.examora_scorecards (reviewer_id);
create index on public.examora_scorecards (assessment_id) where assessment_id is not null;

create table public.examora_candidate_notes (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  candidate_id uuid not null references public.examora_candidates (id) on delete cascade,
  author_id uuid default auth.uid() references auth.users (id) on delete set null,
  content text not null check (trim(content) <> '' and length(content) <= 20000),
  note_type text not null default 'comment' check (length(note_type) <= 50),
  parent_note_id uuid references public.examora_candidate_notes (id) on delete cascade,
  is_pinned boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.examora_candidate_notes (candidate_id, is_pinned desc, created_at desc);
create index on public.examora_candidate_notes (workspace_id);
create index on public.examora_candidate_notes (parent_note_id) where parent_note_id is not null;
create index on public.examora_candidate_notes (author_id) where author_id is not null;

create table public.examora_coding_challenges (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  title text not null check (trim(title) <> '' and length(title) <= 300),
  description text check (length(description) <= 20000),
  language text not null check (length(language) <= 100),
  difficulty text not null check (length(difficulty) <= 100),
  starter_code text not null default '' check (length(starter_code) <= 50000),
  solution_code text not null default '' check (length(solution_code) <= 50000),
  time_limit_minutes int not null default 30 check (time_limit_minutes between 1 and 1440),
  test_cases jsonb not null default '[]' check (jsonb_typeof(test_cases) = 'array' and length(test_cases::text) <= 100000),
  tags text[] not null default '{}' check (cardinality(tags) <= 100),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.examora_coding_challenges (workspace_id, created_at desc);
create index on public.examora_coding_challenges (created_by) where created_by is not null;

-- Why somebody needs more time tells of their health, so this is for admins alone.
create table public.examora_requests (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  invitation_id uuid not null references public.examora_invitations (id) on delete cascade,
  accommodations text[] not null check (cardinality(accommodations) between 1 and 20),
  reason text not null default '' check (length(reason) <= 5000),
  documentation boolean not null default false,
  status text not null default 'pending' check (status in ('pending', 'approved', 'denied', 'expired')),
  -- What an approved one gives: so many times the usual time, and how the page looks.
  factor numeric not null default 1 check (factor between 1 and 10),
  extra_minutes int not null default 0 check (extra_minutes between 0 and 1440),
  is_unlimited boolean not null default false,
  notes text check (length(notes) <= 5000),
  reviewed_by uuid references auth.users (id) on delete set null,
  reviewed_at timestamptz,
  requested_at timestamptz not null default now()
);
create index on public.examora_requests (workspace_id, requested_at desc);
create index on public.examora_requests (invitation_id);
create index on public.examora_requests (reviewed_by) where reviewed_by is not null;

-- What was written to candidates.
create table public.examora_messages (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  candidate_id uuid not null references public.examora_candidates (id) on delete cascade,
  invitation_id uuid references public.examora_invitations (id) on delete set null,
  kind text not null default 'message' check (length(kind) <= 50),
  subject text not null check (length(subject) <= 500),
  body text not null check (length(body) <= 20000),
  status text not null default 'scheduled' check (status in ('scheduled', 'handed_over', 'sent', 'failed', 'bounced')),
  due_at timestamptz not null default now(),
  sent_at timestamptz,
  problem text check (length(problem) <= 1000),
  letter_id uuid unique,
  is_starred boolean not null default false,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.examora_messages (workspace_id, created_at desc, id);
create index on public.examora_messages (candidate_id, created_at desc);
create index on public.examora_messages (invitation_id) where invitation_id is not null;
create index on public.examora_messages (due_at) where status = 'scheduled';
create index on public.examora_messages (created_by) where created_by is not null;

-- How each question does, counted anew after results came in.
create table public.examora_question_figures (
  question_id uuid not null,
  assessment_id uuid not null references public.examora_assessments (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  text text not null default '',
  type text not null default '',
  -- People who were asked, and those who answered.
  asked int not null default 0,
  answered int not null default 0,
  -- The mean share of its points, from 0 to 1.
  share numeric,
  -- How well it tells strong candidates from weak ones, from -1 to 1.
  discrimination numeric,
  counted_at timestamptz not null default now(),
  primary key (question_id, assessment_id)
);
create index on public.examora_question_figures (workspace_id, share);
create index on public.examora_question_figures (assessment_id);

-- Whom the team asks HR to take in, where it may not do so itself.
create table public.examora_hires (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  candidate_id uuid unique references public.examora_candidates (id) on delete set null,
  name text not null,
  email text not null,
  asked_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.examora_hires (workspace_id);
create index on public.examora_hires (asked_by) where asked_by is not null;

create table public.examora_webhooks (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  url text not null check (url ~ '^https?://\S+$' and length(url) <= 2000),
  events text[] not null,
  secret text not null check (length(secret) between 1 and 200),
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);
create index on public.examora_webhooks (workspace_id);
create index on public.examora_webhooks (created_by) where created_by is not null;

select app.hold_entries('examora_entries');
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.my_exam_workspaces(p_least text default 'manager') returns uuid[]
language sql stable security definer set search_path = '' as $$
  select app.my_workspaces('admin') || coalesce(array_agg(workspace_id), '{}') from public.examora_team_members
  where user_id = auth.uid() and workspace_id = any ((select app.my_workspaces())::uuid[])
    and array_position('{reviewer,manager,admin}', role) >= array_position('{reviewer,manager,admin}', p_least)
$$;

create or replace function app.require_exam(p_workspace_id uuid, p_least text default 'manager') returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if coalesce(p_workspace_id <> all (app.my_exam_workspaces(p_least)), true) then
    raise exception 'This is for the team of the assessments. An admin can add you to it.' using errcode = '42501';
  end if;
end $$;

create or replace function app.my_own_candidates() returns uuid[] language sql stable security definer set search_path = '' as $$
  with mine as materialized (
    select app.my_email() as email
    union select lower(email) from app.former_addresses where user_id = auth.uid()
    union select lower(trim(email)) from public.crewden_employees where account_id = auth.uid()
    union select lower(trim(a.email)) from public.crewden_applicants a join public.crewden_employees e on e.id = a.employee_id where e.account_id = auth.uid()
  )
  select coalesce(array_agg(c.id), '{}') from mine join public.examora_candidates c on lower(c.email) = mine.email
  where exists (
    select from public.workspace_members m where m.workspace_id = c.workspace_id and m.user_id <> auth.uid() and (app.role_rank(m.role) >= 3
      or exists (select from public.examora_team_members t where t.workspace_id = m.workspace_id and t.user_id = m.user_id and t.role <> 'reviewer')))
$$;

create or replace function app.exam_people(p_workspace_id uuid, p_candidate_id uuid) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(t.user_id), '{}') from public.examora_team_members t join auth.users u on u.id = t.user_id
  where t.workspace_id = p_workspace_id and t.role <> 'reviewer'
    and lower(u.email) is distinct from (select lower(email) from public.examora_candidates where id = p_candidate_id)
$$;

create or replace function app.my_own_quizzes() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.examora_invitations where candidate_id = any ((select app.my_own_candidates())::uuid[])
$$;

create or replace function app.my_scorecards() returns text[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(candidate_id || ' ' || coalesce(assessment_id::text, '')), '{}') from public.examora_scorecards
  where reviewer_id = auth.uid() and recommendation is not null
$$;

create or replace function app.exam_rule(p_least text, p_person text) returns text language sql immutable set search_path = '' as $$
  select format('workspace_id = any ((select app.my_exam_workspaces(%L))::uuid[])', p_least) || case
    when p_person is null then ''
    else format(' and %I <> all ((select app.%I())::uuid[])', p_person, case p_person when 'invitation_id' then 'my_own_quizzes' else 'my_own_candidates' end) end
$$;

create or replace function app.protect_exam(
  p_table regclass, p_read text default 'manager', p_write text default 'manager', p_person text default null
) returns void language plpgsql set search_path = '' as $$
begin
  perform app.protect_by(p_table, app.exam_rule(p_read, p_person), app.exam_rule(p_write, p_person));
  perform app.keep_in_workspace(p_table);
end $$;

create or replace function app.show_exam(p_table regclass, p_read text default 'manager', p_person text default null) returns void
language plpgsql set search_path = '' as $$
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, app.exam_rule(p_read, p_person));
end $$;

create or replace function public.examora_me(p_workspace_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'role', case when p_workspace_id = any (app.my_exam_workspaces('admin')) then 'admin' when p_workspace_id = any (app.my_exam_workspaces('manager')) then 'manager'
      when p_workspace_id = any (app.my_exam_workspaces('reviewer')) then 'reviewer' end,
    'hires', p_workspace_id = any (app.my_hiring_workspaces()))
$$;

select app.offer('public.examora_me(uuid)', 'authenticated');

create or replace function app.examora_setting(p_workspace_id uuid, p_name text) returns text
language sql stable security definer set search_path = '' as $$
  select app.setting('examora', (select settings from public.examora_settings where workspace_id = p_workspace_id), p_name)
$$;

create or replace function public.examora_save_settings(p_workspace_id uuid, p_changes jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v jsonb;
begin
  perform app.require_exam(p_workspace_id, 'admin');
  perform app.require_keys(p_changes, array(select jsonb_object_keys(app.setting_defaults() -> 'examora')));
  insert into public.examora_settings as s (workspace_id, settings, updated_by) values (p_workspace_id, p_changes, auth.uid())
  on conflict (workspace_id) do update set settings = s.settings || excluded.settings, updated_by = excluded.updated_by, updated_at = now()
  returning settings into v;
  return v;
end $$;

select app.offer('public.examora_save_settings(uuid,jsonb)', 'authenticated');

create or replace function app.examora_follow_team() returns trigger language plpgsql security definer set search_path = '' as $$
declare v constant public.examora_team_members := coalesce(new, old);
begin
  if not exists (select from public.workspaces where id = v.workspace_id) then return null; end if;
  perform app.happened(v, case tg_op when 'INSERT' then 'added' when 'DELETE' then 'removed' else 'role_changed' end,
    case tg_op when 'DELETE' then '{}' else array[v.user_id] end, jsonb_build_object('person', app.person_label(v.user_id), 'role', v.role,
    'notice', case tg_op when 'INSERT' then 'You are part of the team for assessments now' else 'Your part in the team for assessments has changed' end));
  return null;
end $$;

create or replace function app.examora_may_use_images(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select bool_and(app.as_id(split_part(path, '/', 1)) = any (app.my_exam_workspaces(case when p_write then 'manager' else 'reviewer' end))) from unnest(p_paths) path
$$;

create or replace function app.examora_guard_candidate() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    if exists (select from public.examora_invitations where candidate_id = old.id and status = 'started' and coalesce(ends_at > now(), true)) then
      raise exception '% is taking a test at this moment.', old.name using errcode = 'PT409';
    end if;
    return old;
  end if;
  new.name := trim(new.name);
  new.email := lower(trim(new.email));
  new.average_score := case tg_op when 'UPDATE' then old.average_score end;
  return new;
end $$;

create or replace function app.examora_follow_candidate() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'added');
    return null;
  end if;
  perform app.happened(new, 'changed', '{}', app.changes(old, new, 'name', 'email', 'status'));
  if (new.name, new.email) is distinct from (old.name, old.email) then
    update public.examora_invitations set candidate_name = new.name, candidate_email = new.email where candidate_id = new.id;
    update public.examora_results set candidate_name = new.name, candidate_email = new.email where candidate_id = new.id;
  end if;
  return null;
end $$;

create or replace function app.examora_follow_scorecard() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.recommendation is null then return null; end if;
  -- Also that somebody thought again once they had read the others.
  if tg_op = 'INSERT' then perform app.happened(c, 'judged') from public.examora_candidates c where id = new.candidate_id;
  elsif new.recommendation is distinct from old.recommendation then
    perform app.happened(c, 'judged_again') from public.examora_candidates c where id = new.candidate_id;
  end if;
  return null;
end $$;

create or replace function public.examora_add_candidates(p_workspace_id uuid, p_people jsonb) returns int
language plpgsql set search_path = '' as $$
declare v_count int;
begin
  if jsonb_array_length(p_people) > 5000 then raise exception 'These are more than 5,000 people. Bring them in parts.' using errcode = 'PT422'; end if;
  perform set_config('app.is_quiet', 'on', true);
  insert into public.examora_candidates (workspace_id, name, email, tags)
  select distinct on (lower(trim(p ->> 'email'))) p_workspace_id, left(trim(p ->> 'name'), 300), lower(trim(p ->> 'email')),
    array(select jsonb_array_elements_text(app.list(p -> 'tags')))
  from jsonb_array_elements(p_people) p on conflict do nothing;
  get diagnostics v_count = row_count;
  return v_count;
end $$;

select app.offer('public.examora_add_candidates(uuid,jsonb)', 'authenticated');

create or replace function public.examora_invite(
  p_assessment_id uuid, p_candidate_ids uuid[], p_expires_at timestamptz default null, p_subject text default null, p_body text default null
) returns int language plpgsql security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_gaps text[];
  v public.examora_invitations[];
begin
  select * into a from public.examora_assessments where id = p_assessment_id for update;
  perform app.require_exam(a.workspace_id);
  v_gaps := app.examora_gaps(a);
  if a.status in ('closed', 'archived') then raise exception 'This assessment is closed. Open it again to invite people.' using errcode = 'PT422';
  elsif a.practice_code is not null then
    raise exception 'This assessment is open to practise with, so people could know its questions. Make a copy, or end the practice.' using errcode = 'PT422';
  elsif v_gaps <> '{}' then raise exception 'Nobody can be invited yet. %', v_gaps[1] using errcode = 'PT422';
  elsif p_expires_at <= now() then raise exception 'The invitation would end before it arrives.' using errcode = 'PT422';
  elsif cardinality(p_candidate_ids) > 1000 then raise exception 'Invite no more than 1,000 people at once.' using errcode = 'PT422'; end if;
  update public.examora_assessments set status = 'active' where id = a.id and status = 'draft';
  with added as (
    insert into public.examora_invitations (workspace_id, assessment_id, candidate_id, candidate_name, candidate_email, assessment_title, expires_at, created_by)
    select a.workspace_id, a.id, c.id, c.name, c.email, a.title, p_expires_at, auth.uid() from public.examora_candidates c
    where c.id = any (p_candidate_ids) and c.workspace_id = a.workspace_id and c.id <> all (app.my_own_candidates())
    on conflict do nothing returning *)
  select coalesce(array_agg(added::public.examora_invitations), '{}') into v from added;
  if v = '{}' then return 0; end if;
  if coalesce(trim(p_body), '') <> '' then
    perform app.examora_write(a.workspace_id, array(select (i).candidate_id from unnest(v) i), 'assessment_invite', p_subject, p_body, a.id);
  end if;
  perform app.happened(v, 'invited', '{}', jsonb_build_object('assessment_id', a.id));
  return cardinality(v);
end $$;

select app.offer('public.examora_invite(uuid,uuid[],timestamptz,text,text)', 'authenticated');

create or replace function app.examora_open_invitation(p_id uuid, p_statuses text[], p_refusal text) returns public.examora_invitations
language plpgsql security definer set search_path = '' as $$
declare i public.examora_invitations;
begin
  select * into i from public.examora_invitations where id = p_id and candidate_id <> all (app.my_own_candidates()) for update;
  perform app.require_exam(i.workspace_id);
  if i.status <> all (p_statuses) then raise exception '%', p_refusal using errcode = 'PT409'; end if;
  return i;
end $$;

create or replace function public.examora_revoke_invitation(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare i public.examora_invitations := app.examora_open_invitation(p_id, '{sent,opened}', 'Only an invitation that nobody has taken up can be withdrawn.');
begin
  update public.examora_invitations set status = 'revoked' where id = i.id returning * into i;
  delete from public.examora_messages where invitation_id = i.id and status = 'scheduled';
  perform app.happened(i, 'revoked');
end $$;

select app.offer('public.examora_revoke_invitation(uuid)', 'authenticated');

create or replace function public.examora_resend_invitation(p_id uuid, p_subject text, p_body text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  i public.examora_invitations := app.examora_open_invitation(p_id, '{sent,opened,expired}', 'This invitation was taken up or withdrawn. Invite them anew.');
begin
  if i.status = 'expired' and exists (select from public.examora_invitations
    where assessment_id = i.assessment_id and candidate_id = i.candidate_id and status in ('sent', 'opened', 'started')) then
    raise exception 'They have a newer invitation to this assessment.' using errcode = 'PT409';
  end if;
  update public.examora_invitations set status = 'sent', reminded_at = null,
    expires_at = case when expires_at < now() + interval '1 day' then now() + greatest(expires_at - created_at, interval '1 day') else expires_at end
  where id = i.id returning * into i;
  perform app.examora_write(i.workspace_id, array[i.candidate_id], 'assessment_invite', p_subject, p_body, i.assessment_id);
  perform app.happened(i, 'invited_again');
end $$;

select app.offer('public.examora_resend_invitation(uuid,text,text)', 'authenticated');

create or replace function public.examora_ask_to_hire(p_candidate_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  c public.examora_candidates;
  h public.examora_hires;
begin
  select * into c from public.examora_candidates where id = p_candidate_id and id <> all (app.my_own_candidates());
  perform app.require_exam(c.workspace_id);
  insert into public.examora_hires (workspace_id, candidate_id, name, email) values (c.workspace_id, c.id, c.name, c.email) on conflict do nothing returning * into h;
  if h.id is null then return; end if;
  perform app.happened(h, 'asked', array(
    select user_id from public.workspace_members where workspace_id = c.workspace_id and role in ('owner', 'admin')
    union select user_id from public.crewden_roles where workspace_id = c.workspace_id and sees_pay),
    jsonb_build_object('notice', format('%s is to be hired. Please add them.', c.name), 'message', c.email));
end $$;

select app.offer('public.examora_ask_to_hire(uuid)', 'authenticated');

create or replace function app.examora_plan_care() returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('examora-care', '{}', date_trunc('hour', now()) + interval '1 hour 10 minutes', 'care ' || date_trunc('hour', now()))
$$;

create or replace function public.examora_care() returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.examora_invitations[];
  i public.examora_invitations;
begin
  for v in
    with ended as (
      update public.examora_invitations set status = 'expired' where id in (
        select id from public.examora_invitations where status in ('sent', 'opened') and expires_at <= now() order by expires_at limit 2000) returning *)
    select array_agg(ended::public.examora_invitations) from ended group by workspace_id
  loop perform app.happened(v, 'expired'); end loop;
  update public.examora_requests r set status = 'expired' from public.examora_invitations n
  where n.id = r.invitation_id and r.status = 'pending' and n.status in ('completed', 'expired', 'revoked');

  -- Once, so many days before the end, and never right after the invitation itself.
  for i in
    select n.* from public.examora_invitations n
    where n.status in ('sent', 'opened') and n.expires_at between now() and now() + interval '31 days' and n.reminded_at is null
      and app.examora_setting(n.workspace_id, 'sendReminders') = 'true'
      and n.expires_at <= now() + coalesce(app.whole(app.examora_setting(n.workspace_id, 'reminderDays')), 3) * interval '1 day'
      and n.created_at < now() - interval '1 day' limit 1000 for update skip locked
  loop
    update public.examora_invitations set reminded_at = now() where id = i.id;
    insert into public.examora_messages (workspace_id, candidate_id, invitation_id, kind, subject, body, created_by)
    select i.workspace_id, i.candidate_id, i.id, 'reminder', l ->> 'subject', l ->> 'body', i.created_by
    from app.examora_letter(i.workspace_id, 'reminder') l where exists (select from public.examora_messages where invitation_id = i.id);
    perform app.happened(i, 'expiring', '{}', jsonb_build_object('assessment_id', i.assessment_id));
  end loop;
  perform app.wake_work('examora-letters', (select min(due_at) from public.examora_messages where status = 'scheduled'));

  delete from public.examora_candidates where id in (
    select c.id from public.examora_settings s join public.examora_candidates c on c.workspace_id = s.workspace_id
    where s.settings ->> 'autoDeleteExpired' = 'true' and c.status <> 'hired'
      and greatest(c.updated_at, (select max(coalesce(completed_at, expires_at, created_at)) from public.examora_invitations where candidate_id = c.id))
        < now() - coalesce(app.whole(app.examora_setting(s.workspace_id, 'retentionDays')), 365) * interval '1 day' limit 200);
  perform app.wake_work('examora-end', (select min(ends_at) + interval '6 seconds' from public.examora_invitations where status = 'started'));
end $$;

select app.offer('public.examora_care()', 'service_role');

create or replace function app.examora_letter(p_workspace_id uuid, p_key text) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select data from public.examora_entries where workspace_id = p_workspace_id and kind = 'letter' and data ->> 'key' = p_key
      and data ->> 'subject' <> '' and data ->> 'body' <> '' order by updated_at desc limit 1),
    app.setting_defaults() -> 'examora_letters' -> p_key)
$$;

create or replace function public.examora_count_figures(p_assessment_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  delete from public.examora_question_figures where assessment_id = p_assessment_id;
  insert into public.examora_question_figures (question_id, assessment_id, workspace_id, text, type, asked, answered, share, discrimination)
  with done as materialized (
    select i.id, i.paper_id, i.score from public.examora_invitations i where assessment_id = p_assessment_id and status = 'completed'
  ), question as materialized (
    select p.id as paper_id, p.workspace_id, p.created_at, app.as_id(q.key) as id, q.value ->> 'text' as text, q.value ->> 'type' as type, (q.value ->> 'points')::numeric as most,
      (select count(*) from done where paper_id = p.id) as asked
    from public.examora_papers p, jsonb_each(p.key -> 'questions') q where p.assessment_id = p_assessment_id
  ), answer as (
    select r.question_id, count(*) as answered, sum(r.points) as points, count(r.points) as judged, corr(r.points::float8, d.score::float8) as discrimination
    from done d join public.examora_responses r on r.invitation_id = d.id group by 1
  )
  select q.id, p_assessment_id, min(q.workspace_id::text)::uuid, (array_agg(q.text order by q.created_at desc))[1], min(q.type), sum(q.asked), coalesce(max(a.answered), 0),
    -- Whoever left it out has no points for it.
    case when max(q.most) > 0 and max(a.judged) = max(a.answered) then round(max(a.points) / nullif(sum(q.asked), 0) / max(q.most), 4) end,
    case when max(a.answered) >= 10 then round(max(a.discrimination)::numeric, 3) end
  from question q left join answer a on a.question_id = q.id group by q.id having sum(q.asked) > 0;
end $$;

select app.offer('public.examora_count_figures(uuid)', 'service_role');

create or replace function public.examora_assessment_figures(p_workspace_id uuid) returns table (
  assessment_id uuid, invited bigint, running bigint, completed bigint, scored bigint, passed bigint, average numeric, bands bigint[]
) language sql stable set search_path = '' as $$
  select i.assessment_id, count(*), count(*) filter (where i.status = 'started'), count(*) filter (where i.status = 'completed'), count(i.score),
    count(*) filter (where i.passed), round(avg(i.score), 1),
    array[count(*) filter (where i.score <= 20), count(*) filter (where i.score > 20 and i.score <= 40), count(*) filter (where i.score > 40 and i.score <= 60),
      count(*) filter (where i.score > 60 and i.score <= 80), count(*) filter (where i.score > 80)]
  from public.examora_invitations i where i.workspace_id = p_workspace_id and i.status <> 'revoked' group by 1
$$;

select app.offer('public.examora_assessment_figures(uuid)', 'authenticated');

create or replace function public.examora_counts(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'tests', (select count(*) from public.examora_tests where workspace_id = p_workspace_id),
    'questions', (select count(*) from public.examora_questions where workspace_id = p_workspace_id and test_id is null),
    'assessments', (select count(*) from public.examora_assessments where workspace_id = p_workspace_id and status = 'active'),
    'candidates', (select coalesce(jsonb_object_agg(status, count), '{}') from (
      select status, count(*) from public.examora_candidates where workspace_id = p_workspace_id group by 1) s),
    'invitations', (select coalesce(jsonb_object_agg(status, count), '{}') from (
      select status, count(*) from public.examora_invitations where workspace_id = p_workspace_id group by 1) s),
    'to_review', (select count(*) from public.examora_results where workspace_id = p_workspace_id and reviewed_by is null),
    'to_grade', app.examora_waiting(p_workspace_id))
$$;

select app.offer('public.examora_counts(uuid)', 'authenticated');

create or replace function app.examora_waiting(p_workspace_id uuid) returns bigint language sql stable security definer set search_path = '' as $$
  select count(*) from public.examora_responses
  where workspace_id = p_workspace_id and awaits_grade and p_workspace_id = any (app.my_exam_workspaces('reviewer')) and invitation_id <> all (app.my_own_quizzes())
$$;

grant execute on function app.examora_waiting(uuid) to authenticated;

create or replace function public.examora_days(p_workspace_id uuid, p_since date default null) returns table (
  day date, invited bigint, started bigint, completed bigint, passed bigint, scored bigint, points numeric, candidates bigint
) language sql stable set search_path = '' as $$
  with z as (select app.workspace_zone(p_workspace_id) as zone), event as (
    select (created_at at time zone zone)::date as day, 'invited' as kind, null::numeric as score, null::boolean as passed from public.examora_invitations, z where workspace_id = p_workspace_id
    union all select (started_at at time zone zone)::date, 'started', null, null from public.examora_invitations, z where workspace_id = p_workspace_id and started_at is not null
    union all select (completed_at at time zone zone)::date, 'completed', score, i.passed from public.examora_invitations i, z where workspace_id = p_workspace_id and completed_at is not null
    union all select (created_at at time zone zone)::date, 'candidate', null, null from public.examora_candidates, z where workspace_id = p_workspace_id
  )
  select e.day, count(*) filter (where kind = 'invited'), count(*) filter (where kind = 'started'), count(*) filter (where kind = 'completed'),
    count(*) filter (where e.passed), count(score), coalesce(sum(score), 0), count(*) filter (where kind = 'candidate')
  from event e where e.day >= coalesce(p_since, '-infinity') group by 1 order by 1
$$;

select app.offer('public.examora_days(uuid,date)', 'authenticated');

create or replace function public.examora_spread(p_workspace_id uuid, p_assessment_id uuid default null, p_since date default null) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_build_object('count', count(score), 'average', round(avg(score), 1), 'passed', count(*) filter (where passed),
    'p25', round(percentile_cont(0.25) within group (order by score)::numeric, 1), 'p50', round(percentile_cont(0.5) within group (order by score)::numeric, 1),
    'p75', round(percentile_cont(0.75) within group (order by score)::numeric, 1), 'p90', round(percentile_cont(0.9) within group (order by score)::numeric, 1),
    'buckets', array(select count(*) filter (where least(greatest(ceil(s / 10), 1), 10) = b) from generate_series(1, 10) b
      left join unnest(array_agg(score) filter (where score is not null)) s on true group by b order by b))
  from public.examora_invitations
  where workspace_id = p_workspace_id and status = 'completed' and (p_assessment_id is null or assessment_id = p_assessment_id)
    and (p_since is null or completed_at >= p_since)
$$;

select app.offer('public.examora_spread(uuid,uuid,date)', 'authenticated');

create or replace function public.examora_sections(p_workspace_id uuid, p_candidate_ids uuid[] default null) returns table (
  candidate_id uuid, section text, average numeric, count bigint
) language sql stable set search_path = '' as $$
  select case when p_candidate_ids is not null then r.candidate_id end, s.key, round(avg(s.value::numeric), 1), count(*)
  from public.examora_results r, jsonb_each_text(r.section_scores) s
  where r.workspace_id = p_workspace_id and (p_candidate_ids is null or r.candidate_id = any (p_candidate_ids)) group by 1, 2 order by 4 desc, 2 limit 500
$$;

select app.offer('public.examora_sections(uuid,uuid[])', 'authenticated');

create or replace function public.examora_running(p_workspace_id uuid) returns table (
  id uuid, candidate text, assessment text, started_at timestamptz, ends_at timestamptz, seen_at timestamptz, device text, answered bigint, questions int, signals bigint
) language sql stable set search_path = '' as $$
  select i.id, c.name, a.title, i.started_at, i.ends_at, i.seen_at, i.device,
    (select count(*) from public.examora_responses where invitation_id = i.id), cardinality(p.question_ids),
    (select count(*) from public.examora_signals where invitation_id = i.id)
  from (select * from (select id, candidate_id, assessment_id, paper_id, started_at, ends_at, seen_at, device from public.examora_invitations
    where workspace_id = p_workspace_id and status = 'started') s order by started_at desc limit 500) i
  join public.examora_candidates c on c.id = i.candidate_id join public.examora_assessments a on a.id = i.assessment_id join public.examora_papers p on p.id = i.paper_id
  order by i.started_at desc
$$;

select app.offer('public.examora_running(uuid)', 'authenticated');

create or replace function public.examora_signal_figures(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'types', (select coalesce(jsonb_agg(jsonb_build_object('type', kind, 'count', count) order by count desc, kind), '[]')
      from (select kind, count(*) from public.examora_signals where workspace_id = p_workspace_id group by 1) s),
    'statuses', (select coalesce(jsonb_object_agg(risk_status, count), '{}') from (
      select risk_status, count(*) from public.examora_invitations where workspace_id = p_workspace_id and risk_status is not null group by 1) s),
    'levels', (select coalesce(jsonb_object_agg(risk_level, count), '{}') from (
      select risk_level, count(*) from public.examora_invitations where workspace_id = p_workspace_id and risk_status is not null and risk_level is not null group by 1) s))
$$;

select app.offer('public.examora_signal_figures(uuid)', 'authenticated');

create or replace function public.examora_team(p_workspace_id uuid) returns table (
  id uuid, user_id uuid, role text, name text, email text, created_at timestamptz, reviews bigint, last_review_at timestamptz
) language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_exam(p_workspace_id, 'reviewer');
  return query select t.id, t.user_id, t.role, app.person_label(t.user_id), u.email::text, t.created_at, coalesce(g.count, 0), g.last
  from public.examora_team_members t join auth.users u on u.id = t.user_id
  left join lateral (select count(*) as count, max(graded_at) as last from public.examora_responses where graded_by = t.user_id and workspace_id = p_workspace_id) g on true
  where t.workspace_id = p_workspace_id order by t.created_at, t.id;
end $$;

select app.offer('public.examora_team(uuid)', 'authenticated');

create or replace function public.examora_log(
  p_workspace_id uuid, p_event text default null, p_search text default null, p_before bigint default null, p_most int default 100
) returns setof public.history language sql stable set search_path = '' as $$
  select * from public.history where workspace_id = p_workspace_id and app = 'examora' and (p_event is null or event = p_event)
    and (p_before is null or id < p_before) and (coalesce(p_search, '') = '' or record_title ilike '%' || p_search || '%' or actor_name ilike '%' || p_search || '%')
  order by id desc limit least(p_most, 1000)
$$;

select app.offer('public.examora_log(uuid,text,text,bigint,integer)', 'authenticated');

create or replace function public.examora_to_grade(p_workspace_id uuid, p_most int default 50) returns table (
  id uuid, question_id uuid, question text, type text, content jsonb, points numeric, assessment text, answer jsonb, state text, assigned_to text, submitted_at date
) language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_exam(p_workspace_id, 'reviewer');
  return query
  select r.id, r.question_id, k.key ->> 'text', k.key ->> 'type', k.shown, (k.key ->> 'points')::numeric, a.title, r.answer,
    case when r.claimed_at > now() - interval '30 minutes' then 'in_review' else 'pending' end,
    case when r.claimed_at > now() - interval '30 minutes' then app.person_label(r.claimed_by) end, i.completed_at::date
  from (select * from public.examora_responses w where w.workspace_id = p_workspace_id and w.awaits_grade and w.invitation_id <> all (app.my_own_quizzes())
    order by w.question_id, w.id limit least(p_most, 200)) r
  join public.examora_invitations i on i.id = r.invitation_id join public.examora_assessments a on a.id = i.assessment_id
  join public.examora_papers p on p.id = i.paper_id
  cross join lateral (select p.key -> 'questions' -> r.question_id::text as key,
    jsonb_path_query_first(p.shown, '$.sections[*].questions[*] ? (@.id == $id).content', jsonb_build_object('id', r.question_id)) as shown) k
  order by r.question_id, r.id;
end $$;

select app.offer('public.examora_to_grade(uuid,integer)', 'authenticated');

create or replace function app.examora_answer(p_id uuid) returns public.examora_responses language plpgsql security definer set search_path = '' as $$
declare r public.examora_responses;
begin
  select * into r from public.examora_responses where id = p_id and invitation_id <> all (app.my_own_quizzes()) for update;
  perform app.require_exam(r.workspace_id, 'reviewer');
  return r;
end $$;

create or replace function public.examora_take_up(p_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare r constant public.examora_responses := app.examora_answer(p_id);
begin
  if r.claimed_by is distinct from auth.uid() and r.claimed_at > now() - interval '30 minutes' then
    raise exception '% is grading this answer.', app.person_label(r.claimed_by) using errcode = 'PT409';
  end if;
  update public.examora_responses set claimed_by = auth.uid(), claimed_at = now() where id = r.id;
  return (select jsonb_build_object('solution', solution, 'explanation', explanation) from public.examora_questions where id = r.question_id);
end $$;

select app.offer('public.examora_take_up(uuid)', 'authenticated');

create or replace function public.examora_grade(p_id uuid, p_points numeric, p_note text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  r constant public.examora_responses := app.examora_answer(p_id);
  v_most constant numeric := (select (key -> 'questions' -> r.question_id::text ->> 'points')::numeric
    from public.examora_papers p join public.examora_invitations i on i.paper_id = p.id where i.id = r.invitation_id);
begin
  if not exists (select from public.examora_invitations where id = r.invitation_id and status = 'completed') then
    raise exception 'This test is still being taken.' using errcode = 'PT409';
  elsif coalesce(p_points not between 0 and v_most, true) then
    raise exception 'Enter between 0 and % points.', v_most using errcode = 'PT422';
  elsif r.graded_at is not null and r.graded_by is distinct from auth.uid() and r.workspace_id <> all (app.my_exam_workspaces()) then
    raise exception '% has graded this answer already.', app.person_label(r.graded_by) using errcode = 'PT409';
  end if;
  update public.examora_responses set points = p_points, grade_note = nullif(trim(p_note), ''), awaits_grade = false, graded_by = auth.uid(), graded_at = now(),
    claimed_by = null, claimed_at = null where id = r.id;
  perform app.examora_score(r.invitation_id);
end $$;

select app.offer('public.examora_grade(uuid,numeric,text)', 'authenticated');

create or replace function public.examora_answer_text(p_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare r constant public.examora_responses := app.examora_answer(p_id);
begin
  return (select jsonb_build_object('workspace_id', r.workspace_id, 'question', p.key -> 'questions' -> r.question_id::text ->> 'text',
    'points', p.key -> 'questions' -> r.question_id::text -> 'points', 'answer', r.answer, 'solution', q.solution)
  from public.examora_invitations i join public.examora_papers p on p.id = i.paper_id left join public.examora_questions q on q.id = r.question_id
  where i.id = r.invitation_id);
end $$;

select app.offer('public.examora_answer_text(uuid)', 'authenticated');

create or replace function public.examora_take_late(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare l public.examora_late_answers;
begin
  select * into l from public.examora_late_answers where id = p_id and invitation_id <> all (app.my_own_quizzes()) for update;
  perform app.require_exam(l.workspace_id);
  if l.taken_at is not null then return; end if;
  if not exists (select from public.examora_invitations where id = l.invitation_id and status = 'completed') then
    raise exception 'This test is still being taken.' using errcode = 'PT409';
  end if;
  update public.examora_late_answers set taken_by = auth.uid(), taken_at = now() where id = l.id;
  insert into public.examora_responses (workspace_id, invitation_id, question_id, answer, writer) values (l.workspace_id, l.invitation_id, l.question_id, l.answer, 'late')
  on conflict (invitation_id, question_id) do update set answer = excluded.answer, writer = 'late', points = null, graded_by = null, graded_at = null, updated_at = now();
  perform app.happened(i, 'late_answer_counted') from public.examora_invitations i where id = l.invitation_id;
  perform app.examora_score(l.invitation_id);
end $$;

select app.offer('public.examora_take_late(uuid)', 'authenticated');

create or replace function public.examora_judge_risk(p_invitation_id uuid, p_status text, p_level text, p_note text) returns void
language plpgsql security definer set search_path = '' as $$
declare i public.examora_invitations;
begin
  select * into i from public.examora_invitations where id = p_invitation_id and candidate_id <> all (app.my_own_candidates()) for update;
  perform app.require_exam(i.workspace_id);
  update public.examora_invitations set risk_status = p_status, risk_level = p_level, risk_note = nullif(trim(p_note), ''), risk_judged_by = auth.uid(), risk_judged_at = now()
  where id = i.id;
  perform app.happened(i, 'signals_judged', '{}', jsonb_build_object('status', p_status));
end $$;

select app.offer('public.examora_judge_risk(uuid,text,text,text)', 'authenticated');

create or replace function app.examora_write(
  p_workspace_id uuid, p_candidate_ids uuid[], p_kind text, p_subject text, p_body text, p_assessment_id uuid default null, p_at timestamptz default now()
) returns int language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  if trim(coalesce(p_subject, '')) = '' or trim(coalesce(p_body, '')) = '' then raise exception 'A letter needs a subject and a text.' using errcode = 'PT422'; end if;
  insert into public.examora_messages (workspace_id, candidate_id, invitation_id, kind, subject, body, due_at, created_by)
  select p_workspace_id, c.id, i.id, p_kind, p_subject, p_body, greatest(p_at, now()), auth.uid()
  from public.examora_candidates c left join lateral (
    select id from public.examora_invitations where candidate_id = c.id and (p_assessment_id is null or assessment_id = p_assessment_id) and status <> 'revoked'
    order by status in ('sent', 'opened', 'started') desc, created_at desc limit 1) i on true
  where c.id = any (p_candidate_ids) and c.workspace_id = p_workspace_id;
  get diagnostics v_count = row_count;
  perform app.wake_work('examora-letters', greatest(p_at, now()));
  return v_count;
end $$;

create or replace function public.examora_write(
  p_workspace_id uuid, p_candidate_ids uuid[], p_kind text, p_subject text, p_body text, p_at timestamptz default now()
) returns int language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_exam(p_workspace_id);
  if cardinality(p_candidate_ids) > 1000 then raise exception 'Write to no more than 1,000 people at once.' using errcode = 'PT422'; end if;
  return app.examora_write(p_workspace_id, array(select unnest(p_candidate_ids) except select unnest(app.my_own_candidates())), p_kind, p_subject, p_body, null, p_at);
end $$;

select app.offer('public.examora_write(uuid,uuid[],text,text,text,timestamptz)', 'authenticated');

create or replace function public.examora_handle_message(p_id uuid, p_act text) returns void language plpgsql security definer set search_path = '' as $$
declare m public.examora_messages;
begin
  select * into m from public.examora_messages where id = p_id and candidate_id <> all (app.my_own_candidates()) for update;
  perform app.require_exam(m.workspace_id);
  if p_act = 'star' then update public.examora_messages set is_starred = not is_starred where id = m.id;
  elsif p_act = 'cancel' and m.status = 'scheduled' then delete from public.examora_messages where id = m.id;
  elsif p_act = 'retry' and m.status in ('failed', 'bounced', 'scheduled') then
    update public.examora_messages set status = 'scheduled', due_at = now(), problem = null, letter_id = null where id = m.id;
    perform app.wake_work('examora-letters');
  else raise exception 'This letter is on its way already.' using errcode = 'PT409'; end if;
end $$;

select app.offer('public.examora_handle_message(uuid,text)', 'authenticated');

create or replace function public.examora_due_letters(p_most int default 50) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', m.id, 'subject', m.subject, 'body', m.body, 'color', coalesce(a.branding ->> 'color', app.examora_setting(m.workspace_id, 'accentColor')),
    'candidate_name', c.name, 'candidate_email', c.email, 'assessment_name', a.title, 'token', i.token, 'kind', m.kind,
    'company_name', coalesce(nullif(a.branding ->> 'companyName', ''), nullif(app.examora_setting(m.workspace_id, 'companyName'), ''), w.name),
    'duration', coalesce(a.time_limit, (select sum(t.duration_minutes) from public.examora_tests t where t.id::text in (select p ->> 'test_id' from jsonb_array_elements(a.tests) p))),
    'deadline', least(i.expires_at, a.scheduled_end), 'zone', app.workspace_zone(m.workspace_id),
    'sender', coalesce(nullif(app.examora_setting(m.workspace_id, 'senderName'), ''), w.name),
    'reply_to', coalesce(nullif(app.examora_setting(m.workspace_id, 'replyTo'), ''), u.email))), '[]')
  from (select * from public.examora_messages where status = 'scheduled' and due_at <= now() order by due_at, id limit p_most) m
  join public.examora_candidates c on c.id = m.candidate_id join public.workspaces w on w.id = m.workspace_id
  left join public.examora_invitations i on i.id = m.invitation_id left join public.examora_assessments a on a.id = i.assessment_id
  left join auth.users u on u.id = m.created_by
$$;

select app.offer('public.examora_due_letters(integer)', 'service_role');

create or replace function public.examora_hand_over(p_id uuid, p_mail jsonb) returns void language plpgsql security definer set search_path = '' as $$
declare
  m public.examora_messages;
  v_email text;
  v_letter uuid;
  v_hint text;
  v_detail text;
begin
  select * into m from public.examora_messages where id = p_id and status = 'scheduled' for update;
  if m.id is null then return; end if;
  select email into v_email from public.examora_candidates where id = m.candidate_id;
  if app.is_suppressed(m.workspace_id, v_email) then
    update public.examora_messages set status = 'failed', problem = 'This address can’t be written to: its mail came back, or its owner asked for no more.' where id = m.id;
    return;
  end if;
  begin
    perform public.count_letter(v_email, null, m.workspace_id, 'candidate ' || m.candidate_id);
  exception when sqlstate 'PT429' then
    get stacked diagnostics v_hint = pg_exception_hint, v_detail = message_text;
    update public.examora_messages set problem = v_detail, due_at = case v_hint when 'tomorrow'
      then date_trunc('day', now()) + interval '1 day' + random() * interval '10 minutes' else now() + interval '1 hour' end where id = m.id;
    return;
  end;
  v_letter := app.send_letter('examora', m.workspace_id, v_email, p_mail);
  update public.examora_messages set status = 'handed_over', letter_id = v_letter, problem = null where id = m.id;
end $$;

select app.offer('public.examora_hand_over(uuid,jsonb)', 'service_role');

create or replace function public.examora_next_letter() returns timestamptz language sql stable security definer set search_path = '' as $$
  select min(due_at) from public.examora_messages where status = 'scheduled'
$$;

select app.offer('public.examora_next_letter()', 'service_role');

create or replace function app.examora_told(p_events jsonb) returns void language plpgsql security definer set search_path = '' as $$
begin
  with told as (
    update public.examora_messages m set
      status = case event when 'sent' then 'sent' when 'bounced' then 'bounced' else 'failed' end,
      sent_at = case event when 'sent' then now() else sent_at end, problem = left(e ->> 'error', 1000)
    from (select (e ->> 'id')::uuid as id, e ->> 'event' as event, e from jsonb_array_elements(p_events) e) t
    where m.letter_id = t.id and event in ('sent', 'failed', 'bounced', 'uncertain', 'dropped') returning m.*)
  update public.examora_invitations i set sent_at = t.sent_at from told t
  where i.id = t.invitation_id and t.kind = 'assessment_invite' and t.status = 'sent';
end $$;

create or replace function app.examora_kind(p_type text, p_options bigint) returns text language sql immutable set search_path = '' as $$
  select case p_type when 'numeric' then 'number' when 'matrix' then 'matrix' when 'ranking' then 'ranking' when 'likert' then 'scale'
    when 'open_ended' then 'written' when 'code' then 'written' else case when p_options > 0 then 'choice' else 'written' end end
$$;

create or replace function app.as_number(p_text text) returns numeric language sql immutable set search_path = '' as $$
  select case when trim(p_text) ~ '^[+-]?\d{1,30}(\.\d{1,20})?$' then trim(p_text)::numeric end
$$;

create or replace function app.examora_key(q public.examora_questions) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object('kind', kind, 'type', q.type, 'points', case when kind = 'scale' then 0 else q.points end) || case kind
    when 'choice' then jsonb_build_object('right', rights)
    when 'number' then jsonb_build_object('numbers', numbers)
    when 'matrix' then jsonb_build_object('rows', matrix)
    when 'ranking' then jsonb_build_object('order', ids)
    else '{}' end
  from (
    select app.examora_kind(q.type, count(o.id)) as kind, coalesce(jsonb_agg(o.id order by o.id::text) filter (where o.is_correct), '[]') as rights,
      coalesce(jsonb_agg(o.id order by o.position, o.id) filter (where o.id is not null), '[]') as ids,
      coalesce(jsonb_object_agg(o.id, o.solution) filter (where o.solution is not null), '{}') as matrix,
      coalesce(jsonb_agg(jsonb_build_object('value', app.as_number(o.label), 'off', coalesce(app.as_number(o.solution), 0)))
        filter (where o.is_correct and app.as_number(o.label) is not null), '[]') as numbers
    from (select 1) one left join public.examora_question_options o on o.question_id = q.id) k
$$;

create or replace function app.examora_gap(q public.examora_questions) returns text language sql stable set search_path = '' as $$
  select case
    when trim(coalesce(q.content ->> 'text', '')) = '' then 'A question has no text yet.'
    when k ->> 'kind' = 'choice' and (options < 2 or k -> 'right' = '[]') or k -> 'numbers' = '[]'
      or k ->> 'kind' = 'matrix' and (options = 0 or (select count(*) from jsonb_object_keys(k -> 'rows')) < options)
      or q.type in ('multiple_choice', 'true_false') and options < 2
    then format('“%s” has no right answer yet.', left(q.content ->> 'text', 80))
    when k ->> 'kind' = 'ranking' and options < 2 then format('“%s” has nothing to put in order yet.', left(q.content ->> 'text', 80)) end
  from (select app.examora_key(q) as k, (select count(*) from public.examora_question_options where question_id = q.id) as options) s
$$;

create or replace function app.examora_gaps(p_assessment public.examora_assessments) returns text[] language sql stable set search_path = '' as $$
  with part as (select app.as_id(t ->> 'test_id') as id from jsonb_array_elements(p_assessment.tests) t)
  select case when not exists (select from part) then array['It has no test yet.'] else array(
    select 'One of its tests was deleted.' where exists (select from part where id is null or id not in (select id from public.examora_tests where workspace_id = p_assessment.workspace_id))
    union all
    select format('The test “%s” has no questions yet.', title) from public.examora_tests t join part using (id)
    where not exists (select from public.examora_questions where test_id = t.id)
    union all
    (select gap from public.examora_questions q join part on part.id = q.test_id, lateral app.examora_gap(q) gap where gap is not null limit 20)) end
$$;

create or replace function public.examora_gaps(p_assessment_id uuid) returns text[] language sql stable set search_path = '' as $$
  select app.examora_gaps(a) from public.examora_assessments a where id = p_assessment_id
$$;

select app.offer('public.examora_gaps(uuid)', 'authenticated');

create or replace function app.examora_paper(p_assessment public.examora_assessments) returns public.examora_papers
language plpgsql security definer set search_path = '' as $$
declare
  v public.examora_papers;
  v_shown jsonb;
  v_key jsonb;
  v_ids uuid[];
  v_digest text;
begin
  with part as (
    select t.id, t.title || case when count(*) over (partition by t.title order by n) > 1 then format(' (%s)', n) else '' end as title,
      t.duration_minutes, t.settings, n, coalesce(app.as_number(p ->> 'weight'), 1) as weight
    from jsonb_array_elements(p_assessment.tests) with ordinality e (p, n) join public.examora_tests t
      on t.id = app.as_id(p ->> 'test_id') and t.workspace_id = p_assessment.workspace_id
  ), question as (
    select q.id, q.test_id, q.position, k.key || jsonb_build_object('section', q.test_id, 'text', q.content ->> 'text') as key,
      jsonb_build_object('id', q.id, 'type', q.type, 'kind', k.key ->> 'kind', 'points', k.key -> 'points', 'isMultiple', jsonb_array_length(k.key -> 'right') > 1,
        'content', (select coalesce(jsonb_object_agg(name, q.content -> name), '{}')
          from unnest('{text,image,columns,low,high,language,starter_code,examples}'::text[]) name where q.content ? name),
        -- The stored order of a ranking is its solution.
        'options', (select coalesce(jsonb_agg(jsonb_build_object('id', o.id, 'label', o.label) order by case when q.type = 'ranking' then 0 else o.position end, o.id), '[]')
          from public.examora_question_options o where o.question_id = q.id and q.type <> 'numeric')) as shown
    from public.examora_questions q cross join lateral (select app.examora_key(q) as key) k where q.test_id in (select id from part)
  )
  select jsonb_build_object(
      'minutes', coalesce(p_assessment.time_limit, (select sum(duration_minutes) from part)),
      'sections', (select jsonb_agg(jsonb_build_object('id', p.id, 'title', p.title, 'isShuffled', coalesce(p.settings -> 'randomize', 'false'),
        'questions', (select coalesce(jsonb_agg(q.shown order by q.position, q.id), '[]') from question q where q.test_id = p.id)) order by n) from part p)),
    jsonb_build_object('pass', p_assessment.passing_score, 'method', app.examora_setting(p_assessment.workspace_id, 'scoringMethod'),
      'sections', (select jsonb_agg(jsonb_build_object('id', id, 'title', title, 'weight', weight) order by n) from part),
      'questions', (select coalesce(jsonb_object_agg(id, key), '{}') from question)),
    array(select id from question order by id)
  into v_shown, v_key, v_ids;
  v_digest := md5(v_shown::text || v_key::text);
  select * into v from public.examora_papers where assessment_id = p_assessment.id and digest = v_digest order by created_at limit 1;
  if v.id is null then
    insert into public.examora_papers (workspace_id, assessment_id, shown, key, question_ids, digest)
    values (p_assessment.workspace_id, p_assessment.id, v_shown, v_key, v_ids, v_digest) returning * into v;
  end if;
  return v;
end $$;

create or replace function public.examora_save_questions(p_workspace_id uuid, p_questions jsonb) returns setof public.examora_questions
language plpgsql set search_path = '' as $$
declare
  v jsonb;
  q public.examora_questions;
  v_kept uuid[];
begin
  if jsonb_array_length(p_questions) > 2000 then raise exception 'These are more than 2,000 questions. Bring them in parts.' using errcode = 'PT422'; end if;
  for v in select * from jsonb_array_elements(p_questions) loop
    q := jsonb_populate_record(null::public.examora_questions, v);
    if q.id is null then
      insert into public.examora_questions (workspace_id, test_id, copied_from, type, content, points, difficulty, category, tags, position, explanation, solution)
      values (p_workspace_id, q.test_id, q.copied_from, coalesce(q.type, 'multiple_choice'), coalesce(q.content, '{"text": ""}'), coalesce(q.points, 1),
        coalesce(q.difficulty, 'intermediate'), coalesce(q.category, 'general'), coalesce(q.tags, '{}'), coalesce(q.position, 0), q.explanation, coalesce(q.solution, '{}'))
      returning * into q;
    else
      update public.examora_questions o set type = coalesce(q.type, o.type), content = coalesce(q.content, o.content), points = coalesce(q.points, o.points),
        difficulty = coalesce(q.difficulty, o.difficulty), category = coalesce(q.category, o.category), tags = coalesce(q.tags, o.tags),
        position = coalesce(q.position, o.position), explanation = case when v ? 'explanation' then q.explanation else o.explanation end,
        solution = coalesce(q.solution, o.solution)
      where id = q.id and workspace_id = p_workspace_id returning * into q;
      if q.id is null then raise exception 'You may not change this question, or it no longer exists.' using errcode = '42501'; end if;
    end if;
    if jsonb_typeof(v -> 'options') = 'array' then
      v_kept := array(select app.as_id(o ->> 'id') from jsonb_array_elements(v -> 'options') o where o ->> 'id' is not null);
      delete from public.examora_question_options where question_id = q.id and id <> all (v_kept);
      update public.examora_question_options o set label = coalesce(e ->> 'label', ''), is_correct = coalesce((e ->> 'is_correct')::boolean, false),
        position = n - 1, solution = e ->> 'solution'
      from jsonb_array_elements(v -> 'options') with ordinality l (e, n) where o.question_id = q.id and o.id = app.as_id(e ->> 'id');
      insert into public.examora_question_options (question_id, label, is_correct, position, solution)
      select q.id, coalesce(e ->> 'label', ''), coalesce((e ->> 'is_correct')::boolean, false), n - 1, e ->> 'solution'
      from jsonb_array_elements(v -> 'options') with ordinality l (e, n) where e ->> 'id' is null;
    end if;
    return next q;
  end loop;
end $$;

select app.offer('public.examora_save_questions(uuid,jsonb)', 'authenticated');

create or replace function public.examora_save_test(p_workspace_id uuid, p_test jsonb, p_questions jsonb) returns public.examora_tests
language plpgsql set search_path = '' as $$
declare
  t public.examora_tests := jsonb_populate_record(null::public.examora_tests, p_test);
  v_ids uuid[];
begin
  if t.id is null then
    insert into public.examora_tests (workspace_id, title, description, category, difficulty, duration_minutes, passing_score, settings, tags)
    values (p_workspace_id, t.title, t.description, coalesce(t.category, 'custom'), coalesce(t.difficulty, 'intermediate'), coalesce(t.duration_minutes, 30),
      coalesce(t.passing_score, 70), coalesce(t.settings, '{}'), coalesce(t.tags, '{}')) returning * into t;
  else
    update public.examora_tests o set title = t.title, description = t.description, category = t.category, difficulty = t.difficulty,
      duration_minutes = t.duration_minutes, passing_score = t.passing_score, settings = t.settings, tags = t.tags
    where id = t.id and workspace_id = p_workspace_id returning * into t;
    if t.id is null then raise exception 'You may not change this test, or it no longer exists.' using errcode = '42501'; end if;
  end if;
  v_ids := array(select id from public.examora_save_questions(p_workspace_id, (
    select coalesce(jsonb_agg(q || jsonb_build_object('test_id', t.id, 'position', n - 1) order by n), '[]') from jsonb_array_elements(p_questions) with ordinality e (q, n))));
  delete from public.examora_questions where test_id = t.id and id <> all (v_ids);
  select * into t from public.examora_tests where id = t.id;
  return t;
end $$;

select app.offer('public.examora_save_test(uuid,jsonb,jsonb)', 'authenticated');

create or replace function app.examora_count_questions() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.examora_tests t set question_count = (select count(*) from public.examora_questions where test_id = t.id)
  where id in (select test_id from changed);
  return null;
end $$;

create or replace function app.examora_guard_assessment() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.examora_invitations where assessment_id = old.id and started_at is not null) then
    raise exception 'People have taken this assessment, and their results hang on it. Archive it instead.' using errcode = 'PT422';
  end if;
  return old;
end $$;

create or replace function app.examora_follow_assessment() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then perform app.happened(new, 'created');
  else
    perform app.happened(new, case when new.status = 'active' and old.status = 'draft' then 'published' else 'changed' end, '{}',
      app.changes(old, new, 'title', 'status', 'passing_score', 'time_limit'));
    if new.title <> old.title then
      update public.examora_invitations set assessment_title = new.title where assessment_id = new.id;
      update public.examora_results set assessment_title = new.title where assessment_id = new.id;
    end if;
  end if;
  return null;
end $$;

create or replace function public.examora_practise(p_assessment_id uuid, p_is_open boolean) returns text language plpgsql set search_path = '' as $$
declare v public.examora_assessments;
begin
  select * into v from public.examora_assessments where id = p_assessment_id for update;
  if v.id is null then raise exception 'This assessment is not open to you.' using errcode = '42501'; end if;
  if p_is_open and exists (select from public.examora_invitations where assessment_id = v.id and status <> 'revoked') then
    raise exception 'People were invited to this assessment. Whoever practised would know its questions: make a copy for that.' using errcode = 'PT422';
  elsif p_is_open and app.examora_gaps(v) <> '{}' then
    raise exception '%', (app.examora_gaps(v))[1] using errcode = 'PT422';
  end if;
  update public.examora_assessments set practice_code = case when p_is_open then left(replace(gen_random_uuid()::text, '-', ''), 24) end
  where id = v.id returning * into v;
  return v.practice_code;
end $$;

select app.offer('public.examora_practise(uuid,boolean)', 'authenticated');

create or replace function public.examora_make_webhook(p_workspace_id uuid, p_name text, p_url text, p_events text[]) returns text
language plpgsql security definer set search_path = '' as $$
declare v_secret constant text := 'whsec_' || replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
begin
  perform app.require_exam(p_workspace_id, 'admin');
  insert into public.examora_webhooks (workspace_id, created_by, name, url, events, secret)
  values (p_workspace_id, auth.uid(), trim(p_name), trim(p_url), p_events, v_secret);
  return v_secret;
end $$;

select app.offer('public.examora_make_webhook(uuid,text,text,text[])', 'authenticated');

create or replace function public.examora_try_webhook(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v_workspace_id constant uuid := (select workspace_id from public.examora_webhooks where id = p_id);
begin
  perform app.require_exam(v_workspace_id, 'admin');
  perform app.queue_delivery('examora', v_workspace_id, p_id, 'test', '{"message": "This is a test."}');
end $$;

select app.offer('public.examora_try_webhook(uuid)', 'authenticated');

create or replace function app.examora_tell(p_event text, i public.examora_invitations) returns void language sql security definer set search_path = '' as $$
  select app.tell_webhooks('examora', i.workspace_id, p_event, jsonb_build_object('result', jsonb_build_object(
    'invitation_id', i.id, 'candidate_id', i.candidate_id, 'assessment_id', i.assessment_id, 'percentage', i.score, 'passed', i.passed)))
$$;

create or replace function app.examora_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  i public.examora_invitations;
  v_known jsonb;
begin
  select id, workspace_id, assessment_id, candidate_id, called, status, score, passed, created_by
  into i.id, i.workspace_id, i.assessment_id, i.candidate_id, i.called, i.status, i.score, i.passed, i.created_by
  from public.examora_invitations where id = p_record_id;
  perform app.require_exam(i.workspace_id);
  v_known := to_jsonb(i) || p_details || jsonb_build_object('candidate', (select name from public.examora_candidates where id = i.candidate_id),
    'assessment', (select title from public.examora_assessments where id = i.assessment_id));
  case p_action
    when 'tell_team' then
      perform app.notify(i, 'rule', app.exam_people(i.workspace_id, i.candidate_id) || i.created_by,
        jsonb_build_object('notice', app.filled(p_settings ->> 'message', v_known)));
    when 'tag_candidate' then perform public.change_tags('examora_candidates', array[i.candidate_id], p_settings ->> 'tag');
    when 'write_letter' then
      perform public.examora_write(i.workspace_id, array[i.candidate_id], p_settings ->> 'letter', l ->> 'subject', l ->> 'body')
      from app.examora_letter(i.workspace_id, p_settings ->> 'letter') l;
    when 'invite' then
      perform public.examora_invite(app.as_id(p_settings ->> 'assessment'), array[i.candidate_id], now() + interval '14 days', l ->> 'subject', l ->> 'body')
      from app.examora_letter(i.workspace_id, 'assessment_invite') l;
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;

create or replace function app.examora_points(p_key jsonb, p_answer jsonb) returns numeric language sql immutable set search_path = '' as $$
  select case
    when p_answer is null or p_answer in ('null', '""', '[]', '{}') or p_answer ->> 'text' = '' or jsonb_typeof(p_answer) = 'string' and trim(p_answer #>> '{}') = '' then 0
    else case p_key ->> 'kind'
      when 'scale' then 0
      when 'written' then null
      -- All that is right and nothing else, or whoever ticks everything would be right.
      when 'choice' then case when p_answer @> (p_key -> 'right') and (p_key -> 'right') @> p_answer then points else 0 end
      -- What can't be read as a number may be one all the same.
      when 'number' then case when p_answer ->> 'number' is null then null when exists (
        select from jsonb_array_elements(p_key -> 'numbers') n where abs((p_answer ->> 'number')::numeric - (n ->> 'value')::numeric) <= (n ->> 'off')::numeric)
        then points else 0 end
      -- Each row that is right counts, and each entry that stands in its place.
      when 'matrix' then (select points * count(*) filter (where p_answer ->> key = value) / greatest(count(*), 1) from jsonb_each_text(p_key -> 'rows'))
      when 'ranking' then (select points * count(*) filter (where p_answer -> (n::int - 1) = id) / greatest(count(*), 1)
        from jsonb_array_elements(p_key -> 'order') with ordinality o (id, n))
    end end
  from (select (p_key ->> 'points')::numeric as points) k
$$;

create or replace function app.examora_sum(p_key jsonb, p_points jsonb) returns jsonb language sql immutable set search_path = '' as $$
  with section as (
    select s ->> 'title' as title, n, sum((q ->> 'points')::numeric) as most, sum(coalesce((p_points ->> id)::numeric, 0)) as got,
      case p_key ->> 'method' when 'points' then sum((q ->> 'points')::numeric) else greatest((s ->> 'weight')::numeric, 0) end as weight
    from jsonb_array_elements(p_key -> 'sections') with ordinality e (s, n) join jsonb_each(p_key -> 'questions') j (id, q) on q ->> 'section' = s ->> 'id'
    group by s, n having sum((q ->> 'points')::numeric) > 0
  ), whole as (
    select sum(most) as most, round(100 * sum(weight * got / most) / nullif(sum(weight), 0), 2) as percentage from section
  )
  select jsonb_build_object('max_score', coalesce(most, 0), 'percentage', percentage, 'total_score', round(coalesce(percentage * most / 100, 0), 2),
    'passed', percentage >= (p_key ->> 'pass')::numeric,
    'section_scores', (select coalesce(jsonb_object_agg(title, round(100 * got / most, 1)), '{}') from section)) from whole
$$;

create or replace function app.examora_score(p_invitation_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  i public.examora_invitations;
  v_key jsonb;
  v_sum jsonb;
  v_former public.examora_results;
  v_result public.examora_results;
begin
  select * into i from public.examora_invitations where id = p_invitation_id and status = 'completed' for update;
  if i.id is null then return; end if;
  select key into v_key from public.examora_papers where id = i.paper_id;
  update public.examora_responses r set points = app.examora_points(v_key -> 'questions' -> question_id::text, answer),
    awaits_grade = app.examora_points(v_key -> 'questions' -> question_id::text, answer) is null
  where invitation_id = i.id and graded_at is null;
  select * into v_former from public.examora_results where invitation_id = i.id;
  if exists (select from public.examora_responses where invitation_id = i.id and awaits_grade) then
    if v_former.id is not null then
      delete from public.examora_results where id = v_former.id;
      update public.examora_invitations set score = null, passed = null where id = i.id;
      update public.examora_candidates set average_score = (select round(avg(score), 1) from public.examora_invitations where candidate_id = i.candidate_id) where id = i.candidate_id;
    end if;
    return;
  end if;
  v_sum := app.examora_sum(v_key, (select coalesce(jsonb_object_agg(question_id, points), '{}') from public.examora_responses where invitation_id = i.id));
  if v_former.id is not null and v_former.percentage is not distinct from (v_sum ->> 'percentage')::numeric and v_former.section_scores = v_sum -> 'section_scores'
    and v_former.passed is not distinct from (v_sum ->> 'passed')::boolean then return; end if;
  insert into public.examora_results as r (workspace_id, invitation_id, assessment_id, candidate_id, candidate_name, candidate_email, assessment_title, total_score, max_score, percentage, passed, section_scores, completed_at, anti_cheat_flags)
  values (i.workspace_id, i.id, i.assessment_id, i.candidate_id, i.candidate_name, i.candidate_email, i.assessment_title, (v_sum ->> 'total_score')::numeric, (v_sum ->> 'max_score')::numeric, (v_sum ->> 'percentage')::numeric, (v_sum ->> 'passed')::boolean,
    v_sum -> 'section_scores', i.completed_at,
    (select coalesce(jsonb_object_agg(kind, count), '{}') from (select kind, count(*) from public.examora_signals where invitation_id = i.id group by kind) s))
  -- What was said about the former score says nothing about this one.
  on conflict (invitation_id) do update set total_score = excluded.total_score, max_score = excluded.max_score, percentage = excluded.percentage,
    passed = excluded.passed, section_scores = excluded.section_scores, reviewed_by = null, reviewed_at = null, ai_summary = null
  returning * into v_result;
  update public.examora_invitations set score = v_result.percentage, passed = v_result.passed where id = i.id returning * into i;
  update public.examora_candidates set average_score = (select round(avg(score), 1) from public.examora_invitations where candidate_id = i.candidate_id) where id = i.candidate_id;
  perform app.happened(i, case when v_former.id is null then 'completed' else 'scored_again' end, array[i.created_by],
    jsonb_build_object('percentage', v_result.percentage, 'passed', v_result.passed, 'assessment_id', i.assessment_id, 'score_band', floor(coalesce(v_result.percentage, 0) / 10) * 10,
      'notice', format('%s: %s', i.called, coalesce(v_result.percentage || ' %', 'finished'))));
  perform app.examora_tell('result.graded', i);
  perform app.wake_work('examora-figures', now() + interval '2 minutes', jsonb_build_object('assessment_id', i.assessment_id));
end $$;

create or replace function public.examora_score_again(p_assessment_id uuid) returns int language plpgsql security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_count int;
begin
  select * into a from public.examora_assessments where id = p_assessment_id;
  perform app.require_exam(a.workspace_id);
  update public.examora_papers p set key = jsonb_set(key, '{questions}', (
    select jsonb_object_agg(e.id, old || coalesce((
      -- Questions, points and weights stay as people had them; one that was answered in another way then keeps its key.
      select app.examora_key(q) - '{points,type}'::text[] from public.examora_questions q
      where q.id = app.as_id(e.id) and app.examora_key(q) ->> 'kind' = old ->> 'kind' and app.examora_gap(q) is null), '{}'))
    from jsonb_each(key -> 'questions') e (id, old)))
  where assessment_id = a.id and key -> 'questions' <> '{}';
  update public.examora_papers set digest = md5(shown::text || key::text) where assessment_id = a.id;
  select count(*) into v_count from public.examora_invitations where assessment_id = a.id and status = 'completed';
  perform public.schedule_work('examora-score', jsonb_build_object('assessment_id', a.id));
  perform app.happened(a, 'scored_again', '{}', jsonb_build_object('results', v_count));
  return v_count;
end $$;

select app.offer('public.examora_score_again(uuid)', 'authenticated');

create or replace function public.examora_score_on(p_assessment_id uuid, p_after uuid default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  for v_id in select id from public.examora_invitations where assessment_id = p_assessment_id and status = 'completed'
    and id > coalesce(p_after, '00000000-0000-0000-0000-000000000000') order by id limit 100
  loop perform app.examora_score(v_id); end loop;
  return v_id;
end $$;

select app.offer('public.examora_score_on(uuid,uuid)', 'service_role');

create or replace function public.examora_review(p_result_id uuid, p_is_reviewed boolean default true) returns void
language plpgsql security definer set search_path = '' as $$
declare
  r public.examora_results;
  i public.examora_invitations;
begin
  select * into r from public.examora_results where id = p_result_id and invitation_id <> all (app.my_own_quizzes()) for update;
  perform app.require_exam(r.workspace_id);
  update public.examora_results set reviewed_by = case when p_is_reviewed then auth.uid() end, reviewed_at = case when p_is_reviewed then now() end where id = r.id;
  if not p_is_reviewed then return; end if;
  select * into i from public.examora_invitations where id = r.invitation_id;
  update public.examora_candidates set status = 'reviewed' where id = i.candidate_id and status = 'completed';
  perform app.examora_tell('result.reviewed', i);
  perform app.happened(i, 'reviewed', '{}', jsonb_build_object('percentage', r.percentage, 'passed', r.passed, 'assessment_id', i.assessment_id));
end $$;

select app.offer('public.examora_review(uuid,boolean)', 'authenticated');

create or replace function public.examora_keep_summary(p_result_id uuid, p_summary text) returns void
language plpgsql security definer set search_path = '' as $$
declare r public.examora_results;
begin
  select * into r from public.examora_results where id = p_result_id and invitation_id <> all (app.my_own_quizzes());
  perform app.require_exam(r.workspace_id);
  update public.examora_results set ai_summary = nullif(p_summary, '') where id = r.id;
end $$;

select app.offer('public.examora_keep_summary(uuid,text)', 'authenticated');

create or replace function app.examora_end_of(i public.examora_invitations) returns timestamptz
language sql stable security definer set search_path = '' as $$
  select case when not coalesce(bool_or(r.is_unlimited), false) then
    i.started_at + interval '1 minute' * ((p.shown ->> 'minutes')::numeric * coalesce(max(r.factor), 1) + coalesce(max(r.extra_minutes), 0) + i.extra_minutes)::float8 end
  from public.examora_papers p left join public.examora_requests r on r.invitation_id = i.id and r.status = 'approved'
  where p.id = i.paper_id group by p.id
$$;

create or replace function app.examora_is_over(i public.examora_invitations) returns boolean language sql stable set search_path = '' as $$
  select i.status <> 'started' or coalesce(clock_timestamp() > i.ends_at + interval '5 seconds', false)
$$;

create or replace function app.examora_by_token(p_token text) returns public.examora_invitations
language sql stable security definer set search_path = '' as $$
  select i from public.examora_invitations i where app.token_digest(token) = app.token_digest(p_token)
$$;

create or replace function app.examora_closed(i public.examora_invitations, a public.examora_assessments) returns text
language sql stable set search_path = '' as $$
  select case
    when i.status = 'revoked' then 'This invitation was withdrawn.'
    when i.status = 'expired' or i.expires_at <= now() then 'This invitation has expired. Whoever invited you can send a new one.'
    when a.status <> 'active' or a.scheduled_end <= now() then 'This assessment is closed.' end
  where i.status in ('sent', 'opened', 'expired', 'revoked')
$$;

create or replace function app.examora_visit(i public.examora_invitations) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_closed text;
  v_shows boolean;
  v_notes boolean;
  v jsonb;
begin
  select * into a from public.examora_assessments where id = i.assessment_id;
  v_closed := app.examora_closed(i, a);
  if v_closed is not null then return jsonb_build_object('state', 'closed', 'reason', v_closed); end if;
  -- What its tests say of themselves: a result is for the candidate where each allows it, and nothing is noted where none wants it.
  select bool_and(coalesce(settings ->> 'show_results', 'false') = 'true'), bool_or(coalesce(settings ->> 'anti_cheat', 'true') = 'true') into v_shows, v_notes
  from public.examora_tests where id::text in (select p ->> 'test_id' from jsonb_array_elements(a.tests) p);
  v := jsonb_build_object(
    'id', i.id, 'workspace_id', i.workspace_id, 'title', a.title, 'description', a.description,
    'company', coalesce(nullif(a.branding ->> 'companyName', ''), nullif(app.examora_setting(i.workspace_id, 'companyName'), ''),
      (select name from public.workspaces where id = i.workspace_id)),
    'color', coalesce(a.branding ->> 'color', app.examora_setting(i.workspace_id, 'accentColor')),
    'name', (select name from public.examora_candidates where id = i.candidate_id), 'now', clock_timestamp(),
    'notes', coalesce((select jsonb_object_agg(name, value) from jsonb_each(app.setting_defaults() -> 'examora') d (name, usual)
      cross join lateral (select coalesce(a.anti_cheat_settings -> name, to_jsonb(app.examora_setting(i.workspace_id, name) = 'true')) as value) s
      where v_notes and name in ('tabDetection', 'copyPasteBlock', 'rightClickBlock', 'fullscreenEnforce', 'browserFingerprint')), '{}'),
    'request', (select jsonb_build_object('status', status, 'accommodations', accommodations, 'note', notes)
      from public.examora_requests where invitation_id = i.id order by requested_at desc limit 1),
    'granted', (select coalesce(jsonb_agg(distinct name), '[]') from public.examora_requests r, unnest(accommodations) name where invitation_id = i.id and status = 'approved'));
  if i.status in ('sent', 'opened') then
    return v || jsonb_build_object('state', case when a.scheduled_start > now() then 'early' else 'ready' end, 'starts_at', a.scheduled_start,
      'expires_at', least(i.expires_at, a.scheduled_end), 'welcome', coalesce(nullif(a.welcome_message, ''), app.examora_setting(i.workspace_id, 'customWelcome')),
      'minutes', (select case when not coalesce(bool_or(r.is_unlimited), false) then round(t.minutes * coalesce(max(r.factor), 1) + coalesce(max(r.extra_minutes), 0) + i.extra_minutes) end
        from (select coalesce(a.time_limit, (select sum(duration_minutes) from public.examora_tests where id::text in (select p ->> 'test_id' from jsonb_array_elements(a.tests) p))) as minutes) t
        left join public.examora_requests r on r.invitation_id = i.id and r.status = 'approved' group by t.minutes),
      'sections', (select jsonb_agg(jsonb_build_object('title', t.title, 'questions', t.question_count) order by n)
        from jsonb_array_elements(a.tests) with ordinality e (p, n) join public.examora_tests t on t.id::text = p ->> 'test_id'));
  elsif app.examora_is_over(i) then
    return v || jsonb_build_object('state', 'done', 'completion', a.completion_message, 'ended_by', coalesce(i.ended_by, 'time'),
      'result', case when (v_shows or app.examora_setting(i.workspace_id, 'showResultsToCandidate') = 'true') and i.score is not null
        then jsonb_build_object('percentage', i.score, 'passed', i.passed) end);
  end if;
  return v || jsonb_build_object('state', 'running', 'ends_at', i.ends_at,
    'paper', (select shown from public.examora_papers where id = i.paper_id),
    'answers', (select coalesce(jsonb_object_agg(question_id, jsonb_build_object('answer', answer, 'isFlagged', is_flagged, 'writer', writer, 'step', step)), '{}')
      from public.examora_responses where invitation_id = i.id));
end $$;

create or replace function public.examora_open(p_token text, p_network text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare i public.examora_invitations := app.examora_by_token(p_token);
begin
  if i.id is null then
    perform app.let_visitor('quiz', p_network);
    return null;
  end if;
  if i.status = 'sent' and coalesce(i.expires_at > now(), true) then
    update public.examora_invitations set status = 'opened', opened_at = now() where id = i.id and status = 'sent' returning * into i;
    if i.id is null then i := app.examora_by_token(p_token); end if;
  end if;
  return app.examora_visit(i);
end $$;

select app.offer('public.examora_open(text,text)', 'service_role');

create or replace function public.examora_begin(p_token text, p_device text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  i public.examora_invitations := app.examora_by_token(p_token);
  a public.examora_assessments;
  v_paper public.examora_papers;
begin
  select * into i from public.examora_invitations where id = i.id for update;
  if i.id is null then return null; end if;
  select * into a from public.examora_assessments where id = i.assessment_id;
  if i.status not in ('sent', 'opened') or app.examora_closed(i, a) is not null or a.scheduled_start > now() then return app.examora_visit(i); end if;
  if app.examora_gaps(a) <> '{}' then
    raise exception 'This test is being changed at this moment. Please try again in a while: your time has not begun.' using errcode = 'PT409';
  end if;
  v_paper := app.examora_paper(a);
  i.paper_id := v_paper.id;
  i.started_at := clock_timestamp();
  update public.examora_invitations set status = 'started', started_at = i.started_at, paper_id = i.paper_id, ends_at = app.examora_end_of(i),
    device = p_device, seen_at = now(), opened_at = coalesce(opened_at, now()) where id = i.id returning * into i;
  update public.examora_candidates set status = 'in_progress' where id = i.candidate_id and status = 'invited';
  perform app.wake_work('examora-end', i.ends_at + interval '6 seconds');
  perform app.happened(i, 'started', '{}', jsonb_build_object('by', 'The candidate'));
  return app.examora_visit(i);
end $$;

select app.offer('public.examora_begin(text,text)', 'service_role');

create or replace function public.examora_take(p_token text, p_answers jsonb, p_signals jsonb, p_is_final boolean, p_device text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  i public.examora_invitations := app.examora_by_token(p_token);
  v_ids uuid[];
  v_is_over boolean;
  v record;
  v_stored public.examora_responses;
  v_overtaken uuid[] := '{}';
  v_late int := 0;
begin
  select * into i from public.examora_invitations where id = i.id for update;
  if i.id is null then return null; end if;
  if i.started_at is null or i.status = 'revoked' then return app.examora_visit(i); end if;
  select question_ids into v_ids from public.examora_papers where id = i.paper_id;
  v_is_over := app.examora_is_over(i);
  for v in
    select distinct on (question_id) * from (
      select app.as_id(e ->> 'question') as question_id, coalesce(nullif(e -> 'answer', 'null'), '""') as answer, coalesce((e ->> 'isFlagged')::boolean, false) as is_flagged,
        e ->> 'writer' as writer, (e ->> 'step')::int as step, e ->> 'afterWriter' as after_writer, (e ->> 'afterStep')::int as after_step
      from jsonb_array_elements(p_answers) e) a
    where question_id = any (v_ids) order by question_id, step desc
  loop
    if not v_is_over then
      insert into public.examora_responses as r (workspace_id, invitation_id, question_id, answer, is_flagged, writer, step)
      values (i.workspace_id, i.id, v.question_id, v.answer, v.is_flagged, v.writer, v.step)
      on conflict (invitation_id, question_id) do update
        set answer = excluded.answer, is_flagged = excluded.is_flagged, writer = excluded.writer, step = excluded.step, updated_at = now()
        where r.writer = excluded.writer and r.step < excluded.step or (r.writer, r.step) = (v.after_writer, v.after_step);
      continue when found;
    end if;
    select * into v_stored from public.examora_responses where invitation_id = i.id and question_id = v.question_id;
    -- It had arrived already, and only the reply was lost.
    continue when v_stored.writer = v.writer and v_stored.step >= v.step or v_stored.answer = v.answer;
    insert into public.examora_late_answers as l (workspace_id, invitation_id, question_id, reason, answer)
    values (i.workspace_id, i.id, v.question_id, case when v_is_over then 'late' else 'overtaken' end, v.answer)
    on conflict (invitation_id, question_id, reason) do update set answer = excluded.answer, created_at = now() where l.taken_at is null;
    if v_is_over then v_late := v_late + 1; else v_overtaken := v_overtaken || v.question_id; end if;
  end loop;

  if not v_is_over then
    insert into public.examora_signals (workspace_id, invitation_id, kind, at, seconds, detail)
    select i.workspace_id, i.id, s ->> 'kind', greatest(i.started_at, now() - least(greatest((s ->> 'ago')::int, 0), 86400) * interval '1 second'),
      (s ->> 'seconds')::int, left(s ->> 'detail', 300)
    from jsonb_array_elements(p_signals) s
    where (select count(*) from public.examora_signals where invitation_id = i.id) < 300 limit 50;
    if i.device is distinct from p_device then
      insert into public.examora_signals (workspace_id, invitation_id, kind, detail)
      values (i.workspace_id, i.id, 'device_switch', left(format('%s, before that %s', p_device, i.device), 300));
    end if;
    update public.examora_invitations set seen_at = now(), device = p_device where id = i.id;
    if p_is_final then perform app.examora_finish(i.id, 'candidate'); end if;
  elsif i.status = 'started' then
    perform app.examora_finish(i.id, 'time');
  end if;
  select * into i from public.examora_invitations where id = i.id;
  return jsonb_build_object('state', case i.status when 'started' then 'running' else 'done' end, 'ends_at', i.ends_at, 'now', clock_timestamp(),
    'late', v_late, 'newer', (
      select coalesce(jsonb_object_agg(question_id, jsonb_build_object('answer', answer, 'isFlagged', is_flagged, 'writer', writer, 'step', step)), '{}')
      from public.examora_responses where invitation_id = i.id and question_id = any (v_overtaken)));
end $$;

select app.offer('public.examora_take(text,jsonb,jsonb,boolean,text)', 'service_role');

create or replace function app.examora_finish(p_id uuid, p_by text) returns void language plpgsql security definer set search_path = '' as $$
declare i public.examora_invitations;
begin
  update public.examora_invitations set status = 'completed', ended_by = p_by, completed_at = case p_by when 'time' then least(now(), ends_at) else now() end
  where id = p_id and status = 'started' returning * into i;
  if i.id is null then return; end if;
  update public.examora_candidates set status = 'completed' where id = i.candidate_id and status in ('invited', 'in_progress');
  update public.examora_invitations set risk_status = 'pending'
  where id = i.id and exists (select from public.examora_signals where invitation_id = i.id and kind <> 'device_switch');
  perform app.happened(i, 'submitted', '{}', jsonb_build_object('by', case p_by when 'time' then 'The clock' else 'The candidate' end));
  perform app.examora_score(i.id);
end $$;

create or replace function public.examora_end_due() returns boolean language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_count int := 0;
begin
  for v_id in
    select id from public.examora_invitations where status = 'started' and ends_at < clock_timestamp() - interval '5 seconds'
    order by ends_at limit 50 for update skip locked
  loop
    perform app.examora_finish(v_id, 'time');
    v_count := v_count + 1;
  end loop;
  if v_count = 0 then
    perform app.wake_work('examora-end', greatest(min(ends_at) + interval '6 seconds', now() + interval '2 seconds')) from public.examora_invitations where status = 'started';
  end if;
  return v_count > 0;
end $$;

select app.offer('public.examora_end_due()', 'service_role');

create or replace function public.examora_add_time(p_ids uuid[], p_minutes int) returns int language plpgsql security definer set search_path = '' as $$
declare v public.examora_invitations[];
begin
  if coalesce(p_minutes not between 1 and 1440, true) then raise exception 'Enter between 1 and 1,440 minutes.' using errcode = 'PT422'; end if;
  with changed as (
    update public.examora_invitations i set extra_minutes = extra_minutes + p_minutes, ends_at = ends_at + p_minutes * interval '1 minute'
    where id = any (p_ids) and workspace_id = any (app.my_exam_workspaces()) and candidate_id <> all (app.my_own_candidates())
      and (status in ('sent', 'opened') or status = 'started' and not app.examora_is_over(i)) returning i.*)
  select coalesce(array_agg(c::public.examora_invitations), '{}') into v from changed c;
  if cardinality(v) > 0 then perform app.happened(v, 'given_time', '{}', jsonb_build_object('minutes', p_minutes)); end if;
  return cardinality(v);
end $$;

select app.offer('public.examora_add_time(uuid[],integer)', 'authenticated');

create or replace function public.examora_ask(p_token text, p_accommodations text[], p_reason text, p_has_papers boolean) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  i public.examora_invitations := app.examora_by_token(p_token);
begin
  if i.id is null then return null; end if;
  if i.status in ('sent', 'opened', 'started') and (select count(*) from public.examora_requests where invitation_id = i.id) < 10 then
    delete from public.examora_requests where invitation_id = i.id and status = 'pending';
    insert into public.examora_requests (workspace_id, invitation_id, accommodations, reason, documentation)
    values (i.workspace_id, i.id, p_accommodations, left(p_reason, 5000), p_has_papers);
    insert into public.notices (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids)
    select user_id, i.workspace_id, 'examora', 'request', 'Somebody asks for a test that fits them', '', 'info', 'accessibility', 'examora_invitations', array[i.id]
    from (select user_id from public.examora_team_members where workspace_id = i.workspace_id and role = 'admin'
      union select user_id from public.workspace_members where workspace_id = i.workspace_id and role in ('owner', 'admin')) p;
  end if;
  return app.examora_visit(i);
end $$;

select app.offer('public.examora_ask(text,text[],text,boolean)', 'service_role');

create or replace function public.examora_decide_request(
  p_id uuid, p_status text, p_notes text, p_factor numeric default 1, p_extra_minutes int default 0, p_is_unlimited boolean default false
) returns void language plpgsql security definer set search_path = '' as $$
declare
  r public.examora_requests;
  i public.examora_invitations;
begin
  select * into r from public.examora_requests where id = p_id and invitation_id <> all (app.my_own_quizzes()) for update;
  perform app.require_exam(r.workspace_id, 'admin');
  if p_status not in ('approved', 'denied') or r.status <> 'pending' then
    raise exception 'Somebody has decided on this already.' using errcode = 'PT409';
  end if;
  update public.examora_requests set status = p_status, notes = nullif(trim(p_notes), ''), factor = p_factor, extra_minutes = p_extra_minutes,
    is_unlimited = p_is_unlimited, reviewed_by = auth.uid(), reviewed_at = now() where id = p_id;
  select * into i from public.examora_invitations where id = r.invitation_id for update;
  if p_status = 'approved' and i.status = 'started' and not app.examora_is_over(i) then
    update public.examora_invitations set ends_at = app.examora_end_of(i) where id = i.id;
  end if;
end $$;

select app.offer('public.examora_decide_request(uuid,text,text,numeric,integer,boolean)', 'authenticated');

create or replace function public.examora_practice(p_code text, p_network text, p_answers jsonb default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_paper public.examora_papers;
begin
  select * into a from public.examora_assessments where practice_code = p_code and status <> 'archived';
  if a.id is null or not app.let_visitor('practice ' || a.id, p_network, 1000) then return null; end if;
  v_paper := app.examora_paper(a);
  if p_answers is null then
    return jsonb_build_object('state', 'practice', 'id', a.id, 'workspace_id', a.workspace_id, 'title', a.title, 'description', a.description, 'color', a.branding ->> 'color',
      'company', coalesce(nullif(a.branding ->> 'companyName', ''), (select name from public.workspaces where id = a.workspace_id)), 'paper', v_paper.shown);
  end if;
  return app.examora_sum(v_paper.key, (
    select coalesce(jsonb_object_agg(id, app.examora_points(q, p_answers -> id)), '{}') from jsonb_each(v_paper.key -> 'questions') e (id, q)));
end $$;

select app.offer('public.examora_practice(text,text,jsonb)', 'service_role');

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
      "number_format": "1,234.56",
      "currency_position": "prefix",
      "negative_style": "minus",
      "date_format": "MM/dd/yyyy",
      "time_format": "h:mm a",
      "first_day_of_week": 1,
      "language": "system",
      "timezone": "UTC",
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
  },
  "examora": {
    "defaultTimeLimit": 60,
    "defaultPassingScore": 70,
    "scoringMethod": "percentage",
    "randomizeQuestions": true,
    "showResultsToCandidate": false,
    "autoCloseAfterDays": 30,
    "companyName": "",
    "accentColor": "#f59e0b",
    "customWelcome": "Welcome to our assessment. Take your time and good luck!",
    "tabDetection": true,
    "copyPasteBlock": false,
    "rightClickBlock": false,
    "fullscreenEnforce": false,
    "webcamProctoring": false,
    "browserFingerprint": true,
    "senderName": "",
    "replyTo": "",
    "sendReminders": true,
    "reminderDays": 3,
    "retentionDays": 365,
    "autoDeleteExpired": false
  },
  "examora_letters": {
    "assessment_invite": {
      "label": "Assessment Invitation",
      "category": "Invitation",
      "subject": "You''re Invited: {{assessment_name}} Assessment",
      "body": "Hi {{candidate_name}},\n\nAs part of your application, we would like you to take our {{assessment_name}} assessment.\n\nWhat to expect:\n• It takes about {{duration}} minutes.\n• You choose when to begin, and the clock starts only then.\n• A steady internet connection helps. If yours breaks off, your answers wait on your device.\n\n{{assessment_link}}\n\nIf anything is unclear, just answer this letter.\n\nGood luck,\n{{company_name}} Hiring Team"
    },
    "reminder": {
      "label": "Friendly Reminder",
      "category": "Reminder",
      "subject": "Reminder: Complete Your {{assessment_name}} Assessment",
      "body": "Hi {{candidate_name}},\n\nYour {{assessment_name}} assessment is still waiting for you. You can take it until {{deadline}}.\n\n{{assessment_link}}\n\nDoes something keep you from it? Answer this letter, and we will help.\n\nKind regards,\n{{company_name}} Hiring Team"
    },
    "thank_you": {
      "label": "Assessment Completed — Thank You",
      "category": "Follow-up",
      "subject": "Thank you for completing your assessment",
      "body": "Hi {{candidate_name}},\n\nThank you for taking the {{assessment_name}} assessment. We will look at your answers shortly and get back to you.\n\nKind regards,\n{{company_name}} Hiring Team"
    },
    "next_steps": {
      "label": "Next Steps",
      "category": "Follow-up",
      "subject": "Next Steps in Your Application — {{company_name}}",
      "body": "Hi {{candidate_name}},\n\nThank you for completing the assessment. We have looked at your results and would like to talk with you.\n\nWhen could you take a call in the coming week? Answer with a few times that suit you.\n\nLooking forward to it,\n{{company_name}} Hiring Team"
    },
    "offer": {
      "label": "Congratulations",
      "category": "Decision",
      "subject": "Congratulations, {{candidate_name}}! 🎉",
      "body": "Dear {{candidate_name}},\n\nWe would like to offer you the position. Your assessment results impressed us.\n\nThe formal offer letter follows shortly.\n\nWarm regards,\n{{company_name}} Hiring Team"
    },
    "rejection": {
      "label": "Thank You",
      "category": "Decision",
      "subject": "Update on Your Application — {{company_name}}",
      "body": "Dear {{candidate_name}},\n\nThank you for your time and your interest in us. We have decided to go on with other candidates.\n\nPlease apply again when another position fits you. We will keep your profile on file.\n\nAll the best,\n{{company_name}} Hiring Team"
    }
  },
  "pactora": {
    "general": {
      "orgName": "",
      "prefix": "PAC",
      "brandColor": "",
      "showLogo": true
    },
    "notif": {
      "contractCreated": false,
      "contractSigned": true,
      "approvalRequired": true,
      "obligationDue": true,
      "contractExpiring": true,
      "amendmentRequested": true,
      "expirationWarningDays": "30",
      "obligationReminderDays": "7",
      "renewalReminderDays": "30",
      "dailyDigest": false,
      "weeklyReport": false
    },
    "perm": {
      "requireApprovalForExecution": true,
      "dualSignature": false,
      "dualSignatureFrom": "100000",
      "restrictTemplateEditing": false,
      "dataRetentionDays": ""
    }
  },
  "juriva": {
    "matters": {
      "prefix": "M"
    },
    "reminders": {
      "days": "7, 1, 0",
      "mail": true
    },
    "portal": {
      "name": ""
    }
  }
}'::jsonb
$$;
set check_function_bodies = on;
-- End of the functions.
select app.touches('public.' || t) from unnest('{examora_team_members,examora_tests,examora_questions,examora_assessments,examora_candidates,examora_results,examora_scorecards,examora_candidate_notes,examora_coding_challenges}'::text[]) t;
create trigger count_added after insert on public.examora_questions referencing new table as changed
  for each statement execute function app.examora_count_questions();
create trigger count_removed after delete on public.examora_questions referencing old table as changed
  for each statement execute function app.examora_count_questions();
create trigger guard before insert or update or delete on public.examora_candidates for each row
  when (current_user in ('anon', 'authenticated')) execute function app.examora_guard_candidate();
create trigger guard before delete on public.examora_assessments for each row
  when (current_user in ('anon', 'authenticated')) execute function app.examora_guard_assessment();
create trigger follow after insert or update on public.examora_candidates for each row execute function app.examora_follow_candidate();
create trigger follow after insert or update on public.examora_assessments for each row execute function app.examora_follow_assessment();
create trigger follow after insert or update on public.examora_scorecards for each row execute function app.examora_follow_scorecard();
create trigger follow after insert or update of role or delete on public.examora_team_members for each row execute function app.examora_follow_team();

-- What is right, and all that is said about people, is the team's.
select app.protect_exam('public.' || t) from unnest('{examora_tests,examora_questions,examora_assessments,examora_coding_challenges}'::text[]) t;
select app.protect_by('public.examora_question_options', 'question_id in (select id from public.examora_questions)',
  'question_id in (select id from public.examora_questions)');
select app.protect_exam('public.examora_team_members', 'reviewer', 'admin');
-- A place in the team is for members of the workspace.
create policy of_members on public.examora_team_members as restrictive for insert to authenticated with check (exists (
  select from public.workspace_members m where m.workspace_id = examora_team_members.workspace_id and m.user_id = examora_team_members.user_id and m.role <> 'guest'));
create policy keep_person on public.examora_team_members as restrictive for update to authenticated using (true) with check (exists (
  select from public.workspace_members m where m.workspace_id = examora_team_members.workspace_id and m.user_id = examora_team_members.user_id and m.role <> 'guest'));

select app.protect_exam('public.examora_candidates', 'manager', 'manager', 'id');
select app.protect_exam('public.examora_candidate_notes', 'manager', 'manager', 'candidate_id');
create policy own_words on public.examora_candidate_notes as restrictive for insert to authenticated with check (author_id = (select auth.uid()));
create policy own_words_changed on public.examora_candidate_notes as restrictive for update to authenticated using (author_id = (select auth.uid()));
create policy own_words_removed on public.examora_candidate_notes as restrictive for delete to authenticated
  using (author_id = (select auth.uid()) or workspace_id = any ((select app.my_exam_workspaces('admin'))::uuid[]));

-- Each judges alone first: those of colleagues open with one's own.
select app.protect_exam('public.examora_scorecards', 'manager', 'manager', 'candidate_id');
create policy own_first on public.examora_scorecards as restrictive for select to authenticated
  using (reviewer_id = (select auth.uid()) or candidate_id || ' ' || coalesce(assessment_id::text, '') = any ((select app.my_scorecards())::text[]));
create policy own_card on public.examora_scorecards as restrictive for insert to authenticated with check (reviewer_id = (select auth.uid()));
create policy own_card_changed on public.examora_scorecards as restrictive for update to authenticated using (reviewer_id = (select auth.uid()));
create policy own_card_removed on public.examora_scorecards as restrictive for delete to authenticated using (reviewer_id = (select auth.uid()));

-- These are written by what happens, through functions alone.
select app.show_exam('public.examora_papers'), app.show_exam('public.examora_question_figures'), app.show_exam('public.examora_settings', 'reviewer'),
  app.show_exam('public.examora_invitations', 'manager', 'candidate_id'), app.show_exam('public.examora_messages', 'manager', 'candidate_id');
select app.show_exam('public.' || t, 'manager', 'invitation_id')
from unnest('{examora_results,examora_responses,examora_late_answers,examora_signals}'::text[]) t;
select app.show_exam('public.examora_requests', 'admin', 'invitation_id');

-- Small lists of the team: rubrics, letters, plans, reports.
drop policy read on public.examora_entries;
drop policy add on public.examora_entries;
drop policy change on public.examora_entries;
drop policy remove on public.examora_entries;
select app.protect_exam('public.examora_entries');

select app.lock_table('public.examora_hires');
create policy read on public.examora_hires for select to authenticated using (workspace_id = any ((select app.my_hiring_workspaces())::uuid[]));
select app.keep_history('public.examora_hires', 'crewden/hires', 'new colleague', 'name', 'people');
select app.protect_exam('public.examora_webhooks', 'admin', 'admin');
revoke insert, update on public.examora_webhooks from authenticated;
grant update (is_active) on public.examora_webhooks to authenticated;
select app.open_webhooks('examora', 'public.examora_webhooks');
select app.open_folder('examora/images', 'app.examora_may_use_images', 'viewer', 'viewer');
select app.open_outside('public.examora_invitations', 'quiz');
select app.keep_history('public.examora_invitations', 'examora', 'candidate', 'called', 'candidates/{candidate_id}',
  p_tells => '{assessment_id,candidate_id,status}', p_remains => 'admin');
select app.keep_history('public.examora_candidates', 'examora/candidates', 'candidate', 'name', 'candidates/{id}', p_remains => 'admin');
select app.keep_history('public.examora_assessments', 'examora/assessments', 'assessment', 'title', 'assessments/{id}',
  p_tells => '{status}', p_remains => 'admin');
select app.keep_history('public.examora_team_members', 'examora/team', 'place in the team', 'role', 'teams', p_remains => 'admin');
select app.open_rules('examora', 'public.examora_invitations', 'app.examora_act', 'automations', 'admin');
select app.open_mail('examora', 'app.examora_told');
select app.announce('public.examora_team_members', 'public.examora_settings', 'public.examora_tests', 'public.examora_questions',
  'public.examora_question_options', 'public.examora_assessments', 'public.examora_candidates', 'public.examora_invitations',
  'public.examora_results', 'public.examora_scorecards', 'public.examora_candidate_notes', 'public.examora_coding_challenges',
  'public.examora_requests', 'public.examora_messages', 'public.examora_entries', 'public.examora_late_answers', 'public.examora_webhooks');
select app.repeat_work('examora-care', 'app.examora_plan_care');
select app.examora_plan_care();

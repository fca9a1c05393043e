-- A fund's deals with the companies and people behind them, what happened, and what became of each investment. None points to
-- another by a constraint: each list is written without a connection too, and stored in its own time.

create table public.purselo_stages (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  -- What deals say of their stage; its name may change.
  key text not null check (key ~ '^[a-z0-9_-]{1,40}$'),
  name text not null check (trim(name) <> '' and length(name) <= 100),
  color text not null default '#64748b' check (color ~ '^#[0-9a-fA-F]{6}$'),
  default_probability numeric not null default 5 check (default_probability between 0 and 100),
  position double precision not null default 0,
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (workspace_id, key)
);

create table public.purselo_companies (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (name <> '' and length(name) <= 300),
  domain text check (length(domain) <= 300),
  sector text not null default 'Other' check (length(sector) <= 100),
  stage text not null default 'Seed' check (length(stage) <= 100),
  headcount int check (headcount >= 0),
  founded int check (founded between 0 and 9999),
  hq text check (length(hq) <= 300),
  funding_total numeric check (funding_total >= 0),
  last_round text check (length(last_round) <= 100),
  logo_url text check (length(logo_url) <= 2000),
  linkedin_url text check (length(linkedin_url) <= 2000),
  description text check (length(description) <= 100000),
  tags text[] not null default '{}',
  deleted_at timestamptz,
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table public.purselo_people (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (name <> '' and length(name) <= 300),
  email text check (length(email) <= 320),
  phone text check (length(phone) <= 100),
  title text check (length(title) <= 300),
  company_id uuid,
  company_name text check (length(company_name) <= 300),
  role_type text not null default 'Founder' check (length(role_type) <= 100),
  relationship_score numeric not null default 50 check (relationship_score between 0 and 100),
  warmth text not null default 'warm' check (warmth in ('hot', 'warm', 'cold')),
  last_contacted timestamptz,
  avatar_url text check (length(avatar_url) <= 2000),
  notes text check (length(notes) <= 100000),
  tags text[] not null default '{}',
  deleted_at timestamptz,
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.purselo_people (company_id) where company_id is not null;

create table public.purselo_deals (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  title text not null check (length(title) <= 300),
  company_id uuid,
  company_name text not null default '' check (length(company_name) <= 300),
  round_type text not null default 'Seed' check (length(round_type) <= 100),
  -- In US dollars, as all amounts of a fund.
  check_size numeric not null default 0 check (check_size >= 0),
  valuation numeric check (valuation >= 0),
  lead_investor boolean not null default false,
  stage_id text not null default 'sourced',
  stage_since date not null default current_date,
  former_stage text,
  former_since date,
  probability numeric not null default 5 check (probability between 0 and 100),
  thesis_tags text[] not null default '{}',
  memo text check (length(memo) <= 200000),
  -- What a model has drafted stands beside the fund's own words, and never in their place.
  drafted_memo text check (length(drafted_memo) <= 200000),
  ic_status text not null default 'pending' check (ic_status in ('pending', 'discussed', 'approved', 'rejected')),
  ic_decided_by uuid references auth.users (id) on delete set null,
  ic_decided_at timestamptz,
  outcome text not null default 'active' check (outcome in ('active', 'invested', 'passed')),
  outcome_reason text check (length(outcome_reason) <= 5000),
  closed_at timestamptz,
  expected_close_date date,
  sector text not null default 'Other' check (length(sector) <= 100),
  contact_name text check (length(contact_name) <= 300),
  ai_score numeric check (ai_score between 0 and 100),
  -- The parts of the score, and the reasons.
  ai_details jsonb not null default '{}' check (jsonb_typeof(ai_details) = 'object' and octet_length(ai_details::text) <= 20000),
  deleted_at timestamptz,
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.purselo_deals (company_id) where company_id is not null;
create index on public.purselo_deals (ic_decided_by) where ic_decided_by is not null;

create table public.purselo_activities (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  deal_id uuid,
  person_id uuid,
  company_id uuid,
  type text not null default 'note' check (type ~ '^[a-z][a-z_]{0,39}$'),
  title text not null check (length(title) <= 1000),
  description text not null default '' check (length(description) <= 100000),
  scheduled_at timestamptz not null default now(),
  follow_up_at timestamptz,
  completed_at timestamptz,
  details jsonb not null default '{}' check (jsonb_typeof(details) = 'object' and octet_length(details::text) <= 20000),
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.purselo_activities (deal_id) where deal_id is not null;
create index on public.purselo_activities (person_id) where person_id is not null;
create index on public.purselo_activities (workspace_id, follow_up_at) where follow_up_at is not null and completed_at is null;

create table public.purselo_holdings (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  -- The deal that it came of. One that was entered by hand has none.
  deal_id uuid,
  company_id uuid,
  company_name text not null check (length(company_name) <= 300),
  sector text not null default 'Other' check (length(sector) <= 100),
  round_type text not null default 'Seed' check (length(round_type) <= 100),
  invested_amount numeric not null default 0 check (invested_amount >= 0),
  ownership_pct numeric check (ownership_pct between 0 and 100),
  board_seat boolean not null default false,
  status text not null default 'on_track' check (status in ('on_track', 'watch', 'at_risk', 'exited', 'written_off')),
  invested_at date,
  current_valuation numeric check (current_valuation >= 0),
  moic numeric check (moic >= 0),
  irr numeric,
  logo_url text check (length(logo_url) <= 2000),
  notes text check (length(notes) <= 100000),
  -- When somebody last wrote in it.
  written_at timestamptz,
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (workspace_id, deal_id)
);
create index on public.purselo_holdings (company_id) where company_id is not null;

do $$
declare v_table text;
begin
  foreach v_table in array '{companies,people,deals,activities,holdings}'::text[] loop
    execute format('create index on public.purselo_%s (workspace_id, id)', v_table);
  end loop;
  foreach v_table in array '{stages,companies,people,deals,activities,holdings}'::text[] loop
    execute format('create index on public.purselo_%s (created_by) where created_by is not null', v_table);
  end loop;
end $$;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.capitra_team(uuid);

create or replace function app.capitra_tell_of_new() returns trigger language plpgsql security definer set search_path = '' as $$
declare v public.capitra_investors;
begin
  if (select count(*) from added) > 1 then return null; end if;
  select * into v from added;
  if v.id is not null then
    perform app.happened(v, 'investor_added', app.workspace_team(v.workspace_id), jsonb_build_object('notice', v.name || ' was added'));
  end if;
  return null;
end $$;

create or replace function app.capitra_tell_of_change() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.stage <> old.stage then
    perform app.happened(new, 'stage_change', p_details => jsonb_build_object('from', old.stage, 'to', new.stage));
  end if;
  if new.warmth <> old.warmth then
    perform app.happened(new, 'warmth_change', p_details => jsonb_build_object('from', old.warmth, 'to', new.warmth));
  end if;
  if coalesce(new.committed_amount, 0) > coalesce(old.committed_amount, 0) then
    perform app.happened(new, 'commitment_received', app.workspace_team(new.workspace_id),
      jsonb_build_object('from', old.committed_amount, 'to', new.committed_amount, 'notice', new.name || ' committed'));
  end if;
  if coalesce(new.wired_amount, 0) > coalesce(old.wired_amount, 0) then
    perform app.happened(new, 'wire_received', app.workspace_team(new.workspace_id),
      jsonb_build_object('from', old.wired_amount, 'to', new.wired_amount, 'notice', 'Money arrived from ' || new.name));
  end if;
  -- Whoever said no, or was deleted, gets nothing more by itself.
  if new.passed_on is not null and old.passed_on is null or new.deleted_at is not null and old.deleted_at is null then
    perform app.capitra_end_runs(new.id);
  end if;
  return null;
end $$;

create or replace function app.capitra_tell_of_activity() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v public.capitra_activities;
  v_investor public.capitra_investors;
begin
  if (select count(*) from added) > 1 then return null; end if;
  select * into v from added;
  -- Amounts tell of themselves, letters of what becomes of them.
  if v.id is null or v.type in ('commitment', 'wire_received') or v.details ? 'letter' then return null; end if;
  select * into v_investor from public.capitra_investors where id = v.investor_id and workspace_id = v.workspace_id;
  if v_investor.id is null then return null; end if;
  if v.status = 'scheduled' then
    perform app.happened(v_investor, 'meeting_scheduled', app.workspace_team(v.workspace_id),
      jsonb_build_object('notice', 'A meeting is planned', 'message', v.title));
  else
    perform app.notify(v_investor, 'activity_logged', app.workspace_team(v.workspace_id),
      jsonb_build_object('notice', v.title, 'message', coalesce(v_investor.firm, v_investor.name)));
  end if;
  return null;
end $$;

create or replace function app.capitra_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v public.capitra_investors;
  v_known jsonb;
begin
  select * into v from public.capitra_investors where id = p_record_id;
  if v.deleted_at is not null then return; end if;
  v_known := jsonb_build_object('name', split_part(v.name, ' ', 1), 'firm', v.firm, 'stage', v.stage);
  case p_action
    when 'send_email' then
      perform app.capitra_write_later(v, p_settings ->> 'subject', p_settings ->> 'message');
    when 'share_dataroom' then
      perform app.capitra_write_later(v, p_settings ->> 'subject', p_settings ->> 'message', true);
    when 'create_task' then
      insert into public.capitra_entries (workspace_id, kind, data)
      values (v.workspace_id, 'task', jsonb_build_object('round_id', v.round_id, 'investor_id', v.id, 'status', 'open',
        'title', left(app.filled(p_settings ->> 'title', v_known), 500), 'due_on', app.workspace_day(v.workspace_id) + app.whole(p_settings ->> 'days')));
    when 'notify_team' then
      perform app.notify(v, 'rule', app.workspace_team(v.workspace_id) || auth.uid(),
        jsonb_build_object('notice', left(app.filled(p_settings ->> 'message', v_known), 500)));
    when 'schedule_followup' then
      perform app.change_by_rule('public.capitra_investors', v.id,
        jsonb_build_object('next_follow_up_date', app.workspace_day(v.workspace_id) + app.whole(p_settings ->> 'days')));
    when 'update_stage' then
      perform app.change_by_rule('public.capitra_investors', v.id, jsonb_build_object('stage', p_settings ->> 'stage'));
    when 'add_tag' then
      if not (p_settings ->> 'tag') = any (v.tags) then
        perform app.change_by_rule('public.capitra_investors', v.id, jsonb_build_object('tags', v.tags || (p_settings ->> 'tag')));
      end if;
    when 'log_activity' then
      insert into public.capitra_activities (workspace_id, round_id, investor_id, type, title, date)
      values (v.workspace_id, v.round_id, v.id, 'note', left(app.filled(p_settings ->> 'title', v_known), 1000), app.workspace_day(v.workspace_id));
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;

create or replace function app.workspace_team(p_workspace_id uuid) returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(user_id), '{}') from public.workspace_members where workspace_id = p_workspace_id and role <> 'guest'
$$;

create or replace function app.purselo_first_stages(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.purselo_stages where workspace_id = p_workspace_id) then return; end if;
  insert into public.purselo_stages (workspace_id, key, name, color, default_probability, position)
  select w.id, s.key, s.name, s.color, s.probability, s.n from public.workspaces w, unnest(
    '{sourced,screening,meeting,diligence,committee,term_sheet,closed}'::text[],
    '{Sourced,Screening,Partner Meeting,Due Diligence,Investment Committee,Term Sheet,Closed}'::text[],
    '{#64748b,#0ea5e9,#6366f1,#8b5cf6,#f59e0b,#14b8a6,#22c55e}'::text[],
    '{5,10,25,45,65,85,100}'::int[]) with ordinality s (key, name, color, probability, n)
  where w.id = p_workspace_id
  on conflict do nothing;
end $$;

create or replace function public.purselo_begin(p_workspace_id uuid) returns void
language plpgsql set search_path = '' as $$
begin
  if p_workspace_id = any (app.my_workspaces('editor')) then perform app.purselo_first_stages(p_workspace_id); end if;
end $$;

select app.offer('public.purselo_begin(uuid)', 'authenticated');

create or replace function app.purselo_keep_stage() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'UPDATE' then
    new.key := old.key;
    return new;
  end if;
  -- A workspace that is being deleted takes them along.
  if not exists (select from public.workspaces where id = old.workspace_id) then return old; end if;
  if old.key in ('sourced', 'closed') then
    raise exception '“%” stays: the figures go by the first stage and the last.', old.name using errcode = 'PT409';
  end if;
  if exists (select from public.purselo_deals where workspace_id = old.workspace_id and stage_id = old.key and deleted_at is null) then
    raise exception 'There are still deals in “%”. Move them first.', old.name using errcode = 'PT409';
  end if;
  return old;
end $$;

create or replace function app.purselo_settle_deal() returns trigger language plpgsql set search_path = '' as $$
declare v_today constant date := app.workspace_day(new.workspace_id);
begin
  if tg_op = 'INSERT' or new.stage_id <> old.stage_id then
    perform app.purselo_first_stages(new.workspace_id);
    -- A colleague deleted the stage while this was under way.
    if not exists (select from public.purselo_stages where workspace_id = new.workspace_id and key = new.stage_id) then
      new.stage_id := 'sourced';
    end if;
  end if;
  if tg_op = 'INSERT' then
    new.stage_since := v_today;
    new.former_stage := null;
    new.former_since := null;
  elsif new.stage_id <> old.stage_id then
    -- Moved by mistake and back again on the same day: it was there all the time.
    new.stage_since := case when new.stage_id = old.former_stage and old.stage_since = v_today then old.former_since else v_today end;
    new.former_stage := old.stage_id;
    new.former_since := old.stage_since;
  else
    new.stage_since := old.stage_since;
    new.former_stage := old.former_stage;
    new.former_since := old.former_since;
  end if;

  if tg_op = 'INSERT' or new.ic_status <> old.ic_status then
    new.ic_decided_by := case when new.ic_status <> 'pending' then auth.uid() end;
    new.ic_decided_at := case when new.ic_status <> 'pending' then now() end;
  elsif current_user in ('anon', 'authenticated') then
    new.ic_decided_by := old.ic_decided_by;
    new.ic_decided_at := old.ic_decided_at;
  end if;

  if tg_op = 'INSERT' or new.outcome <> old.outcome then
    new.closed_at := case when new.outcome <> 'active' then now() end;
    if new.outcome = 'active' then new.outcome_reason := null; end if;
  else
    new.closed_at := old.closed_at;
  end if;
  return new;
end $$;

create or replace function app.purselo_follow_outcome() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.outcome = 'invested' then
    insert into public.purselo_holdings (workspace_id, deal_id, company_id, company_name, sector, round_type, invested_amount, invested_at)
    values (new.workspace_id, new.id, new.company_id, coalesce(nullif(new.company_name, ''), new.title), new.sector, new.round_type,
      new.check_size, app.workspace_day(new.workspace_id))
    on conflict (workspace_id, deal_id) do nothing;
  elsif tg_op = 'UPDATE' and old.outcome = 'invested' then
    delete from public.purselo_holdings h
    where h.workspace_id = new.workspace_id and h.deal_id = new.id and h.written_at is null and not exists (
      select from public.purselo_entries e
      where e.workspace_id = h.workspace_id and e.kind = 'report' and e.data ->> 'portfolio_id' = h.id::text);
  end if;
  return null;
end $$;

create or replace function app.purselo_note_writing() returns trigger language plpgsql set search_path = '' as $$
begin
  -- A company's new name arrives here by itself.
  new.written_at := case when pg_trigger_depth() = 1 then now() else old.written_at end;
  return new;
end $$;

create or replace function app.purselo_tell_of_deal() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_name constant text := coalesce(nullif(new.company_name, ''), new.title);
  v_stages constant jsonb := (select jsonb_object_agg(key, name) from public.purselo_stages where workspace_id = new.workspace_id);
begin
  if new.stage_id <> old.stage_id then
    perform app.purselo_log(new, format('%s → %s', coalesce(v_stages ->> old.stage_id, old.stage_id), v_stages ->> new.stage_id),
      jsonb_build_object('from', old.stage_id, 'to', new.stage_id, 'days', app.workspace_day(new.workspace_id) - old.stage_since));
  end if;
  if new.outcome <> old.outcome then
    perform app.purselo_log(new, case new.outcome when 'invested' then 'Invested' when 'passed' then 'Passed' else 'Taken up again' end,
      jsonb_build_object('outcome', new.outcome), new.outcome_reason);
    perform app.happened(new, new.outcome, app.workspace_team(new.workspace_id), jsonb_build_object(
      'notice', case new.outcome when 'invested' then 'Invested in ' when 'passed' then 'Passed on ' else 'Taken up again: ' end || v_name,
      'message', coalesce(new.outcome_reason, '')));
  end if;
  if new.ic_status <> old.ic_status then
    perform app.happened(new, 'committee', app.workspace_team(new.workspace_id), jsonb_build_object(
      'from', old.ic_status, 'to', new.ic_status, 'notice', format('The committee on %s: %s', v_name, new.ic_status)));
  end if;
  return null;
end $$;

create or replace function app.purselo_log(p_deal public.purselo_deals, p_title text, p_details jsonb, p_description text default null) returns void
language sql set search_path = '' as $$
  insert into public.purselo_activities (workspace_id, deal_id, company_id, type, title, description, scheduled_at, completed_at, details, created_by)
  values (p_deal.workspace_id, p_deal.id, p_deal.company_id, 'stage_change', left(p_title, 1000), coalesce(p_description, ''), now(), now(), p_details, auth.uid())
$$;

create or replace function public.purselo_stage_times(p_workspace_id uuid) returns table (stage_id text, moves bigint, days numeric)
language sql stable set search_path = '' as $$
  select details ->> 'from', count(*), round(avg((details ->> 'days')::numeric), 1)
  from public.purselo_activities
  where workspace_id = p_workspace_id and type = 'stage_change' and details ? 'from' and (details ->> 'days') ~ '^[1-9]\d{0,5}$'
  group by 1
$$;

select app.offer('public.purselo_stage_times(uuid)', 'authenticated');

create or replace function app.purselo_plan_day(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_day constant date := app.workspace_day(p_workspace_id) + 1;
  v_due constant timestamptz := (v_day + time '06:00') at time zone app.workspace_zone(p_workspace_id);
begin
  perform public.schedule_work('purselo-morning', jsonb_build_object('workspace_id', id), v_due, id || ' ' || v_day)
  from public.workspaces where id = p_workspace_id;
end $$;

create or replace function app.purselo_plan_days() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.purselo_plan_day(workspace_id) from (select distinct workspace_id from added) w;
  return null;
end $$;

create or replace function public.purselo_morning(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_zone constant text := app.workspace_zone(p_workspace_id);
  v_today constant date := app.workspace_day(p_workspace_id);
begin
  perform app.notify(array_agg(a order by a.follow_up_at), 'follow_up_due', array[a.created_by], jsonb_build_object(
    'notice', 'A follow-up is due today', 'notices', '%s follow-ups are due today', 'place', 'activities'))
  from public.purselo_activities a
  where a.workspace_id = p_workspace_id and a.completed_at is null and a.created_by is not null
    and a.follow_up_at >= v_today::timestamp at time zone v_zone and a.follow_up_at < (v_today + 1)::timestamp at time zone v_zone
    and not exists (select from public.purselo_deals d where d.id = a.deal_id and d.deleted_at is not null)
  group by a.created_by;
  delete from public.purselo_deals where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
  delete from public.purselo_people where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
  delete from public.purselo_companies where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
end $$;

select app.offer('public.purselo_morning(uuid)', 'service_role');

create or replace function app.purselo_take_name() returns trigger language plpgsql set search_path = '' as $$
begin
  new.company_name := coalesce((
    select name from public.purselo_companies where id = new.company_id and workspace_id = new.workspace_id), new.company_name);
  return new;
end $$;

create or replace function app.purselo_give_name() returns trigger language plpgsql set search_path = '' as $$
begin
  update public.purselo_deals set company_name = new.name where workspace_id = new.workspace_id and company_id = new.id;
  update public.purselo_people set company_name = new.name where workspace_id = new.workspace_id and company_id = new.id;
  update public.purselo_holdings set company_name = new.name where workspace_id = new.workspace_id and company_id = new.id;
  return null;
end $$;

create or replace function app.purselo_is_contact(p_activity public.purselo_activities) returns boolean
language sql stable set search_path = '' as $$
  select p_activity.type in ('call', 'email', 'meeting', 'intro_made') and p_activity.scheduled_at <= now()
$$;

create or replace function app.purselo_note_contact() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op <> 'INSERT' and app.purselo_is_contact(old) then
    update public.purselo_people p set last_contacted = (
      select max(a.scheduled_at) from public.purselo_activities a
      where a.workspace_id = p.workspace_id and a.person_id = p.id and app.purselo_is_contact(a))
    where id = old.person_id and workspace_id = old.workspace_id and last_contacted = old.scheduled_at;
  end if;
  if tg_op <> 'DELETE' and app.purselo_is_contact(new) then
    update public.purselo_people set last_contacted = new.scheduled_at
    where id = new.person_id and workspace_id = new.workspace_id and (last_contacted is null or last_contacted < new.scheduled_at);
  end if;
  return null;
end $$;

create or replace function app.purselo_find_contact() returns trigger language plpgsql set search_path = '' as $$
begin
  new.last_contacted := greatest(new.last_contacted, (
    select max(a.scheduled_at) from public.purselo_activities a
    where a.workspace_id = new.workspace_id and a.person_id = new.id and app.purselo_is_contact(a)));
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.

-- Limited partners, reported figures and events.
select app.hold_entries('purselo_entries');

do $$
declare v_table text;
begin
  foreach v_table in array '{purselo_stages,purselo_companies,purselo_people,purselo_deals,purselo_activities,purselo_holdings}'::text[] loop
    perform app.touches(v_table::regclass);
    perform app.protect_workspace(v_table::regclass);
    perform app.keep_list(v_table::regclass, 'workspace_id');
    perform app.hide_from_held_back(v_table::regclass);
  end loop;
  perform app.hide_from_held_back('purselo_entries');
end $$;

select app.keep_history('public.purselo_deals', 'purselo', 'deal', 'title', '?deal={id}');
select app.keep_history('public.purselo_activities', 'purselo', 'follow-up', 'title', 'activities');
select app.repeat_work('purselo-morning', 'app.purselo_plan_day', 'workspace_id');

create trigger keep_stage before delete or update of key on public.purselo_stages
  for each row execute function app.purselo_keep_stage();

create trigger settle before insert or update on public.purselo_deals for each row execute function app.purselo_settle_deal();
create trigger follow_outcome after insert or update of outcome on public.purselo_deals
  for each row execute function app.purselo_follow_outcome();
create trigger tell after update of stage_id, outcome, ic_status on public.purselo_deals
  for each row execute function app.purselo_tell_of_deal();

create trigger take_name before insert or update of company_id, company_name on public.purselo_deals
  for each row when (new.company_id is not null) execute function app.purselo_take_name();
create trigger take_name before insert or update of company_id, company_name on public.purselo_people
  for each row when (new.company_id is not null) execute function app.purselo_take_name();
create trigger take_name before insert or update of company_id, company_name on public.purselo_holdings
  for each row when (new.company_id is not null) execute function app.purselo_take_name();
create trigger give_name after update of name on public.purselo_companies
  for each row when (new.name <> old.name) execute function app.purselo_give_name();

create trigger note_writing before update on public.purselo_holdings
  for each row execute function app.purselo_note_writing();
create trigger find_contact before insert on public.purselo_people for each row execute function app.purselo_find_contact();
create trigger note_contact after insert or delete or update of type, scheduled_at, person_id on public.purselo_activities
  for each row execute function app.purselo_note_contact();
create trigger plan_days after insert on public.purselo_activities referencing new table as added
  for each statement execute function app.purselo_plan_days();

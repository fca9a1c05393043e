-- Rounds of financing, their investors, and what happened with them. None points to another by a constraint: each list is
-- written without a connection too, and stored in its own time.

create table public.capitra_rounds (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  type text not null default '' check (length(type) <= 100),
  status text not null default 'active' check (status in ('draft', 'active', 'closed')),
  target_amount numeric not null default 0 check (target_amount >= 0),
  -- Of an earlier round whose investors nobody lists. Otherwise their amounts say it.
  raised_amount numeric check (raised_amount >= 0),
  pre_money_valuation numeric check (pre_money_valuation >= 0),
  post_money_valuation numeric check (post_money_valuation >= 0),
  min_check_size numeric check (min_check_size >= 0),
  max_check_size numeric check (max_check_size >= 0),
  start_date date,
  target_close_date date,
  closed_date date,
  currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$'),
  notes text not null default '' check (length(notes) <= 100000),
  -- What letters and scores say of the company: its sectors, its newest milestone.
  details jsonb not null default '{}' check (jsonb_typeof(details) = 'object' and octet_length(details::text) <= 1000000),
  deleted_at timestamptz,
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.capitra_rounds (workspace_id, id);
create index on public.capitra_rounds (created_by) where created_by is not null;

create table public.capitra_investors (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  round_id uuid not null,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  firm text check (length(firm) <= 200),
  title text check (length(title) <= 200),
  email text check (length(email) <= 320),
  phone text check (length(phone) <= 100),
  type text not null default 'angel' check (type in ('lead', 'strategic', 'growth', 'cvc', 'follow_on', 'family_office', 'micro_vc', 'angel')),
  stage text not null default 'identified' check (stage in ('identified', 'researched', 'outreach_sent', 'first_meeting',
    'partner_meeting', 'due_diligence', 'term_sheet', 'committed', 'wired')),
  -- The day on which each stage was reached.
  reached jsonb not null default '{}',
  warmth text not null default 'cold' check (warmth in ('hot', 'warm', 'cold')),
  thesis_fit_score numeric check (thesis_fit_score between 0 and 100),
  check_size_min numeric check (check_size_min >= 0),
  check_size_max numeric check (check_size_max >= 0),
  committed_amount numeric check (committed_amount >= 0),
  wired_amount numeric check (wired_amount >= 0),
  sector_focus text[] not null default '{}',
  stage_focus text[] not null default '{}',
  portfolio_companies text[] not null default '{}',
  intro_source text check (length(intro_source) <= 500),
  last_contact_date date,
  next_follow_up_date date,
  tags text[] not null default '{}',
  notes text not null default '' check (length(notes) <= 100000),
  owner_id uuid references auth.users (id) on delete set null,
  -- Whoever said no stays listed, with the reason.
  passed_on date,
  pass_reason text check (length(pass_reason) <= 1000),
  details jsonb not null default '{}' check (jsonb_typeof(details) = 'object' and octet_length(details::text) <= 1000000),
  deleted_at timestamptz,
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.capitra_investors (workspace_id, id);
create index on public.capitra_investors (round_id);
create index on public.capitra_investors (owner_id) where owner_id is not null;
create index on public.capitra_investors (created_by) where created_by is not null;

create table public.capitra_activities (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  round_id uuid not null,
  investor_id uuid,
  type text not null default 'note' check (type ~ '^[a-z][a-z_]{0,39}$'),
  title text not null check (length(title) <= 1000),
  summary text not null default '' check (length(summary) <= 100000),
  date date not null,
  -- Planned ones are meetings to come.
  status text not null default 'completed' check (status in ('scheduled', 'completed', 'cancelled', 'no-show')),
  -- What this contact changed with its investor, so that it can be taken back.
  former_contact date,
  ended_follow_up date,
  details jsonb not null default '{}' check (jsonb_typeof(details) = 'object' and octet_length(details::text) <= 1000000),
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.capitra_activities (workspace_id, id);
create index on public.capitra_activities (round_id);
create index on public.capitra_activities (investor_id, date) where investor_id is not null;
create index on public.capitra_activities (created_by) where created_by is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.capitra_stages() returns text[] language sql immutable set search_path = '' as $$
  select '{identified,researched,outreach_sent,first_meeting,partner_meeting,due_diligence,term_sheet,committed,wired}'::text[]
$$;

create or replace function app.capitra_note_stage() returns trigger language plpgsql set search_path = '' as $$
declare v_place constant int := array_position(app.capitra_stages(), new.stage);
begin
  new.reached := (
    select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(coalesce(new.reached, '{}'))
    where array_position(app.capitra_stages(), key) <= v_place);
  if not new.reached ? new.stage then
    new.reached := new.reached || jsonb_build_object(new.stage, app.workspace_day(new.workspace_id));
  end if;
  return new;
end $$;

create or replace function app.capitra_is_contact(p_activity public.capitra_activities) returns boolean
language sql immutable set search_path = '' as $$
  select p_activity.status = 'completed' and p_activity.type = any (
    '{email_sent,email_received,call,video_call,meeting,coffee,document,message,intro,commitment,term_sheet_received}'::text[])
$$;

create or replace function app.capitra_note_contact() returns trigger language plpgsql set search_path = '' as $$
declare v_investor public.capitra_investors;
begin
  if tg_op <> 'INSERT' and app.capitra_is_contact(old) then
    update public.capitra_investors i set
      next_follow_up_date = coalesce(next_follow_up_date, old.ended_follow_up),
      last_contact_date = case when last_contact_date = old.date then greatest(old.former_contact, (
        select max(a.date) from public.capitra_activities a
        where a.investor_id = i.id and a.workspace_id = i.workspace_id and a.id <> old.id and app.capitra_is_contact(a)))
        else last_contact_date end
    where id = old.investor_id and workspace_id = old.workspace_id;
  end if;
  if tg_op = 'DELETE' then return old; end if;
  new.former_contact := null;
  new.ended_follow_up := null;
  if app.capitra_is_contact(new) then
    select * into v_investor from public.capitra_investors where id = new.investor_id and workspace_id = new.workspace_id for update;
    if v_investor.last_contact_date < new.date then new.former_contact := v_investor.last_contact_date; end if;
    if v_investor.next_follow_up_date <= new.date then new.ended_follow_up := v_investor.next_follow_up_date; end if;
    update public.capitra_investors set
      last_contact_date = greatest(last_contact_date, new.date),
      next_follow_up_date = case when next_follow_up_date > new.date then next_follow_up_date end
    where id = v_investor.id
      and (last_contact_date is null or last_contact_date < new.date or next_follow_up_date <= new.date);
  end if;
  return new;
end $$;

create or replace function app.capitra_find_contact() returns trigger language plpgsql set search_path = '' as $$
begin
  new.last_contact_date := greatest(new.last_contact_date, (
    select max(a.date) from public.capitra_activities a
    where a.investor_id = new.id and a.workspace_id = new.workspace_id and app.capitra_is_contact(a)));
  return new;
end $$;

create or replace function public.begin_capitra_round(p_workspace_id uuid, p_round jsonb, p_investors uuid[] default '{}') returns uuid
language plpgsql set search_path = '' as $$
declare v_id uuid;
begin
  insert into public.capitra_rounds (
    workspace_id, name, type, status, target_amount, pre_money_valuation, post_money_valuation, min_check_size, max_check_size,
    start_date, target_close_date, currency, notes, details)
  select p_workspace_id, r.name, coalesce(r.type, ''), 'active', coalesce(r.target_amount, 0), r.pre_money_valuation,
    r.post_money_valuation, r.min_check_size, r.max_check_size, coalesce(r.start_date, app.workspace_day(p_workspace_id)),
    r.target_close_date, coalesce(r.currency, 'USD'), coalesce(r.notes, ''), coalesce(r.details, '{}')
  from jsonb_populate_record(null::public.capitra_rounds, p_round) r
  returning id into v_id;
  insert into public.capitra_investors (
    workspace_id, round_id, name, firm, title, email, phone, type, warmth, thesis_fit_score, check_size_min, check_size_max,
    sector_focus, stage_focus, portfolio_companies, intro_source, last_contact_date, tags, notes, owner_id, details)
  select workspace_id, v_id, name, firm, title, email, phone, type, warmth, thesis_fit_score, check_size_min, check_size_max,
    sector_focus, stage_focus, portfolio_companies, intro_source, last_contact_date, tags, notes, owner_id, details
  from public.capitra_investors
  where id = any (p_investors) and workspace_id = p_workspace_id and deleted_at is null;
  return v_id;
end $$;

select app.offer('public.begin_capitra_round(uuid,jsonb,uuid[])', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

-- Everything else that people list for a round or the company.
select app.hold_entries('capitra_entries');

do $$
declare v_table text;
begin
  foreach v_table in array '{capitra_rounds,capitra_investors,capitra_activities}'::text[] loop
    perform app.touches(v_table::regclass);
    perform app.protect_workspace(v_table::regclass);
    perform app.keep_list(v_table::regclass, 'workspace_id');
  end loop;
  -- Who holds options alone reads no term sheet.
  foreach v_table in array '{capitra_rounds,capitra_investors,capitra_activities,capitra_entries}'::text[] loop
    perform app.hide_from_held_back(v_table::regclass);
  end loop;
end $$;

-- A diary is its writer's alone.
create policy own_journal on public.capitra_entries as restrictive to authenticated
  using (kind <> 'journal' or created_by = (select auth.uid()));

create trigger note_stage before insert or update of stage, reached on public.capitra_investors
  for each row execute function app.capitra_note_stage();
create trigger find_contact before insert on public.capitra_investors
  for each row execute function app.capitra_find_contact();
create trigger note_contact before insert or delete or update of type, date, status, investor_id on public.capitra_activities
  for each row execute function app.capitra_note_contact();

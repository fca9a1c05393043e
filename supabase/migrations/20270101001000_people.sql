-- People at work. The equity product reads them to link employees with shareholders, and hears of
-- everyone who joins or leaves.

create table public.crewden_departments (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table public.crewden_employees (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  first_name text not null check (trim(first_name) <> ''),
  last_name text not null check (trim(last_name) <> ''),
  email text,
  phone text,
  job_title text,
  department_id uuid references public.crewden_departments (id) on delete set null,
  manager_id uuid references public.crewden_employees (id) on delete set null,
  avatar_url text,
  employment_type text not null default 'full_time'
    check (employment_type in ('full_time', 'part_time', 'contract', 'intern', 'freelance')),
  employment_status text not null default 'active'
    check (employment_status in ('active', 'on_leave', 'probation', 'terminated', 'resigned')),
  hire_date date,
  termination_date date,
  date_of_birth date,
  gender text,
  nationality text,
  salary numeric check (salary >= 0),
  notes text,
  skills jsonb,
  sharewick_shareholder_id uuid references public.sharewick_shareholders (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.crewden_employees (workspace_id, first_name, id);
create index on public.crewden_employees (sharewick_shareholder_id);

create table public.sharewick_crewden_sync_events (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  company_id uuid references public.sharewick_companies (id) on delete cascade,
  event_type text not null check (event_type in ('new_hire', 'termination_pte')),
  status text not null default 'pending' check (status in ('pending', 'handled', 'dismissed')),
  resolved_at timestamptz,
  shareholder_id uuid references public.sharewick_shareholders (id) on delete set null,
  employee_id uuid references public.crewden_employees (id) on delete set null,
  payload jsonb not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.sharewick_crewden_sync_events (workspace_id, created_at desc) where status = 'pending';
create index on public.sharewick_crewden_sync_events (employee_id);

-- Pay and personal data stand in these rows, so viewers don't see them.
select app.protect_workspace('public.crewden_departments');
select app.protect_workspace('public.crewden_employees', 'editor', 'editor');
select app.protect_workspace('public.sharewick_crewden_sync_events', 'editor', 'editor');
revoke insert, delete on public.sharewick_crewden_sync_events from authenticated;
select app.touches('public.crewden_departments');
select app.touches('public.crewden_employees');
select app.touches('public.sharewick_crewden_sync_events');
select app.announce('public.sharewick_crewden_sync_events');

-- Someone who joins may deserve a grant; the options of someone who leaves have a last day.
create function app.tell_equity_of_people() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_gone constant text[] := array['terminated', 'resigned'];
  v_leaves boolean := new.employment_status = any (v_gone);
  v_holder public.sharewick_shareholders;
  v_company uuid;
begin
  if tg_op = 'INSERT' and v_leaves then return new; end if;
  if tg_op = 'UPDATE' and (not v_leaves or old.employment_status = any (v_gone)) then return new; end if;

  -- A link may name any id; only holders of the same workspace are told about.
  select h.* into v_holder from public.sharewick_shareholders h
  join public.sharewick_companies c on c.id = h.company_id
  where h.id = new.sharewick_shareholder_id and c.workspace_id = new.workspace_id;
  -- Without a link the company is only clear where the workspace has just one.
  select coalesce(v_holder.company_id, case when count(*) = 1 then (array_agg(c.id))[1] end) into v_company
  from public.sharewick_companies c where c.workspace_id = new.workspace_id;

  insert into public.sharewick_crewden_sync_events (
    workspace_id, company_id, event_type, shareholder_id, employee_id, payload)
  values (
    new.workspace_id, v_company, case when v_leaves then 'termination_pte' else 'new_hire' end, v_holder.id, new.id,
    jsonb_build_object(
      'employee_name', new.first_name || ' ' || new.last_name,
      'job_title', new.job_title,
      'email', new.email,
      'hire_date', new.hire_date,
      'termination_date', case when v_leaves then coalesce(new.termination_date, current_date) end,
      'employment_status', new.employment_status,
      'shareholder_name', v_holder.name
    )
  );
  return new;
end $$;
create trigger tell_equity after insert or update of employment_status on public.crewden_employees
  for each row execute function app.tell_equity_of_people();

-- Most people who join hold no shares yet. Once they are linked, their open events know it.
create function app.link_people_events() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.sharewick_crewden_sync_events e set
    shareholder_id = h.id,
    company_id = coalesce(h.company_id, e.company_id),
    payload = e.payload || jsonb_build_object('shareholder_name', h.name)
  from (select new.sharewick_shareholder_id as id) l
  left join (public.sharewick_shareholders h
    join public.sharewick_companies c on c.id = h.company_id and c.workspace_id = new.workspace_id) on h.id = l.id
  where e.employee_id = new.id and e.status = 'pending';
  return new;
end $$;
create trigger link_events after update of sharewick_shareholder_id on public.crewden_employees
  for each row when (old.sharewick_shareholder_id is distinct from new.sharewick_shareholder_id)
  execute function app.link_people_events();

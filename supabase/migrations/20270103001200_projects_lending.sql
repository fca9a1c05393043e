-- Projects with their people, tasks and hours, and loans from the application to the decision.

-- ---------------------------------------------------------------- projects

-- The same steps as in src/lib/projects/projectStatus.ts.
create function app.guard_project_status() returns trigger language plpgsql set search_path = '' as $$
declare
  v_steps constant jsonb := '{"active": ["on_hold", "completed", "cancelled"], "on_hold": ["active", "completed", "cancelled"],
    "completed": ["active"], "cancelled": ["active"]}';
begin
  if not v_steps ? new.status then
    raise exception 'There is no status "%".', new.status using errcode = '23514';
  elsif tg_op = 'UPDATE' and new.status <> old.status and v_steps ? old.status and not v_steps -> old.status ? new.status then
    raise exception 'Cannot move project from % to %', old.status, new.status using errcode = 'PT409', detail = 'status';
  end if;
  return new;
end $$;
create trigger guard_status before insert or update of status on public.ledgra_projects
  for each row execute function app.guard_project_status();

create table public.ledgra_project_members (
  like app.finance_record including all,
  project_id uuid not null,
  user_id uuid not null references auth.users (id) on delete cascade,
  hourly_rate numeric check (hourly_rate >= 0),
  role text check (length(role) <= 80),
  unique (project_id, user_id)
);
select app.tie_finance_lines('public.ledgra_project_members', 'project_id', 'ledgra_projects');
create index on public.ledgra_project_members (user_id);

create table public.ledgra_project_tasks (
  like app.finance_record including all,
  project_id uuid not null,
  position integer not null default 0,
  name text not null check (length(trim(name)) between 1 and 200),
  status text not null default 'open' check (status in ('open', 'done')),
  assignee_id uuid references auth.users (id) on delete set null,
  due_date date,
  estimated_hours numeric check (estimated_hours >= 0),
  unique (id, project_id)
);
select app.tie_finance_lines('public.ledgra_project_tasks', 'project_id', 'ledgra_projects');

select app.protect_finance('public.ledgra_project_members', 'sales.view', 'sales.edit');
select app.protect_finance('public.ledgra_project_tasks', 'sales.view', 'sales.edit');

-- Puts a project's tasks in the order of the ids given, as far as the row rules let the caller.
create function public.ledgra_order_tasks(p_project_id uuid, p_ids uuid[]) returns void language sql set search_path = '' as $$
  update public.ledgra_project_tasks set position = array_position(p_ids, id) - 1
  where project_id = p_project_id and id = any (p_ids) and position <> array_position(p_ids, id) - 1
$$;
select app.offer('public.ledgra_order_tasks(uuid, uuid[])', 'authenticated');

-- Whoever is to work on a project is one of the company's workspace.
create function app.guard_project_member() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if not exists (
    select from public.workspace_members m join public.ledgra_companies c on c.workspace_id = m.workspace_id
    where c.id = new.company_id and m.user_id = new.user_id
  ) then
    raise exception 'Only people of the workspace can be members of a project.' using errcode = '23514';
  end if;
  return new;
end $$;
create trigger guard_member before insert or update of user_id on public.ledgra_project_members
  for each row execute function app.guard_project_member();

-- ---------------------------------------------------------------- hours

create table public.ledgra_timesheet_approvals (
  like app.finance_record including all,
  user_id uuid not null references auth.users (id) on delete cascade,
  period_start date not null,
  period_end date not null check (period_end >= period_start),
  notes text check (length(notes) <= 2000),
  status text not null default 'pending',
  submitted_at timestamptz not null default now(),
  total_hours numeric not null default 0,
  approved_by uuid references auth.users (id) on delete set null,
  approved_at timestamptz,
  -- What the approver says, so that it doesn't take the place of the notes that came with the hours.
  decision_notes text check (length(decision_notes) <= 2000)
);
select app.tie_finance('public.ledgra_timesheet_approvals');
select app.allow_steps('public.ledgra_timesheet_approvals', '{"pending": ["approved", "rejected"], "approved": [], "rejected": []}');
select app.protect_finance('public.ledgra_timesheet_approvals', 'sales.view', 'sales.edit');
select app.only_read('public.ledgra_timesheet_approvals');

alter table public.ledgra_time_entries
  add constraint known_approval_status check (approval_status in ('unsubmitted', 'pending', 'approved')) not valid,
  add constraint hours_once_stopped check (hours > 0 or timer_started_at is not null) not valid,
  add constraint day_of_our_time check (date between '1900-01-01' and '2999-12-31') not valid,
  -- A task of the same project; hours outlive it.
  add constraint ledgra_time_entries_task_id_fkey foreign key (task_id, project_id)
    references public.ledgra_project_tasks (id, project_id) on delete set null (task_id);
select app.link_finance('public.ledgra_time_entries', '{"approval_id": "ledgra_timesheet_approvals"}');
create index on public.ledgra_time_entries (task_id) where task_id is not null;
create index on public.ledgra_time_entries (company_id, date desc, id);
create index on public.ledgra_time_entries (user_id, date);

-- The projects on which the caller works as a member. They log time there without editing sales.
create function app.my_projects() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(project_id), '{}') from public.ledgra_project_members
  where user_id = auth.uid() and company_id = any (app.my_finance_companies('sales.view'))
$$;

-- Everyone writes their own hours and nobody else's.
drop policy add on public.ledgra_time_entries;
drop policy change on public.ledgra_time_entries;
drop policy remove on public.ledgra_time_entries;
do $$
declare
  v_own constant text := 'user_id = (select auth.uid()) and (company_id = any ((select app.my_finance_companies(''sales.edit''))::uuid[])
    or project_id = any ((select app.my_projects())::uuid[]))';
begin
  execute format('create policy add on public.ledgra_time_entries for insert to authenticated with check (%s)', v_own);
  execute format('create policy change on public.ledgra_time_entries for update to authenticated using (%s)', v_own);
  execute format('create policy remove on public.ledgra_time_entries for delete to authenticated using (%s)', v_own);
end $$;
-- Timers, approvals and invoices are written by the functions below.
revoke insert, update on public.ledgra_time_entries from authenticated;
grant insert (id, company_id, project_id, user_id, task_id, date, hours, rate, is_billable, description)
  on public.ledgra_time_entries to authenticated;
grant update (project_id, task_id, date, hours, rate, is_billable, description) on public.ledgra_time_entries to authenticated;

create function app.guard_time_entry() returns trigger language plpgsql set search_path = '' as $$
declare
  v_is_deleted constant boolean := tg_op = 'DELETE';
begin
  if old.invoice_id is not null then
    raise exception '%', case when v_is_deleted then 'Cannot delete an invoiced time entry'
      else 'Cannot edit a time entry that has been invoiced' end using errcode = 'PT409';
  elsif old.approval_status in ('pending', 'approved') then
    raise exception '%', case when v_is_deleted then 'Cannot delete a time entry that is pending or approved'
      else 'Cannot edit a time entry that is pending or approved' end using errcode = 'PT409';
  elsif v_is_deleted then return old;
  elsif old.timer_started_at is not null and new.hours <> old.hours then
    raise exception 'Stop the timer before you change its hours.' using errcode = 'PT409';
  end if;
  return new;
end $$;
create trigger guard_entry before update or delete on public.ledgra_time_entries for each row
  when (current_user = 'authenticated') execute function app.guard_time_entry();

-- ---------------------------------------------------------------- the timer

-- One runs per person, in whichever company. Its length is measured here: the clocks of two windows differ,
-- and neither midnight nor a change of the clocks adds or takes an hour.
create function public.ledgra_start_timer(
  p_project_id uuid, p_task_id uuid default null, p_description text default null, p_rate numeric default null,
  p_is_billable boolean default null, p_date date default null
) returns public.ledgra_time_entries language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := (now() at time zone 'utc')::date;
  v_company uuid;
  v_entry public.ledgra_time_entries;
begin
  if exists (select from public.ledgra_time_entries where user_id = auth.uid() and timer_started_at is not null) then
    raise exception 'A timer is already running. Stop it first.' using errcode = 'PT409';
  elsif p_project_id is null then
    raise exception 'Project is required' using errcode = '23514';
  elsif not coalesce(p_rate, 0) >= 0 or p_rate >= 1e15 then
    raise exception 'Rate must be non-negative' using errcode = '23514';
  end if;
  select company_id into v_company from public.ledgra_projects where id = p_project_id;
  if not coalesce(p_project_id = any (app.my_projects()), false) then
    perform app.require_finance(v_company, 'sales.edit');
  end if;
  insert into public.ledgra_time_entries (company_id, project_id, task_id, description, rate, is_billable, date, timer_started_at)
  values (v_company, p_project_id, p_task_id, p_description, coalesce(p_rate, 0), coalesce(p_is_billable, true),
    -- The day where the person is, which is never further from ours than one.
    case when p_date between v_today - 1 and v_today + 1 then p_date else v_today end, clock_timestamp())
  returning * into v_entry;
  return v_entry;
exception when unique_violation then
  raise exception 'A timer is already running. Stop it first.' using errcode = 'PT409';
end $$;
select app.offer('public.ledgra_start_timer(uuid, uuid, text, numeric, boolean, date)', 'authenticated');

-- Logs what the timer has run for, or the hours given in its place. One that was forgotten for more than a day
-- is no day's work: then the hours have to be given. Nothing happens where it doesn't run any more.
create function public.ledgra_stop_timer(p_id uuid, p_hours numeric default null)
returns setof public.ledgra_time_entries language plpgsql security definer set search_path = '' as $$
declare
  v_started timestamptz;
  v_hours numeric := p_hours;
begin
  select timer_started_at into v_started from public.ledgra_time_entries
  where id = p_id and user_id = auth.uid() and timer_started_at is not null for update;
  if v_started is null then return; end if;
  if v_hours is null then
    v_hours := greatest(round(floor(extract(epoch from clock_timestamp() - v_started)) / 3600, 2), 0.01);
    if v_hours > 24 then
      raise exception 'This timer ran for more than a day. Say how many hours to log.' using errcode = 'PT409', detail = 'too_long';
    end if;
  elsif not (v_hours > 0 and v_hours <= 24) then
    raise exception '%', case when v_hours > 24 then 'Hours per entry cannot exceed 24' else 'Hours must be greater than zero' end
      using errcode = '23514';
  end if;
  return query update public.ledgra_time_entries set hours = v_hours, timer_started_at = null where id = p_id returning *;
end $$;
select app.offer('public.ledgra_stop_timer(uuid, numeric)', 'authenticated');

create function public.ledgra_cancel_timer(p_id uuid) returns void language sql security definer set search_path = '' as $$
  delete from public.ledgra_time_entries where id = p_id and user_id = auth.uid() and timer_started_at is not null
$$;
select app.offer('public.ledgra_cancel_timer(uuid)', 'authenticated');

-- ---------------------------------------------------------------- timesheets

create function public.ledgra_submit_timesheet(p_company_id uuid, p_start date, p_end date, p_notes text default null)
returns public.ledgra_timesheet_approvals language plpgsql security definer set search_path = '' as $$
declare v_approval public.ledgra_timesheet_approvals;
begin
  perform app.require_finance(p_company_id, 'sales.view');
  if not exists (select from public.ledgra_projects where company_id = p_company_id) then
    raise exception 'No projects in this company' using errcode = 'PT409';
  end if;
  insert into public.ledgra_timesheet_approvals (company_id, user_id, period_start, period_end, notes)
  values (p_company_id, auth.uid(), p_start, p_end, nullif(trim(p_notes), '')) returning * into v_approval;
  -- A running timer has no hours yet; it comes with the next one.
  with submitted as (
    update public.ledgra_time_entries set approval_id = v_approval.id, approval_status = 'pending'
    where company_id = p_company_id and user_id = auth.uid() and approval_status = 'unsubmitted'
      and date between p_start and p_end and timer_started_at is null
    returning hours
  ) select sum(hours) into v_approval.total_hours from submitted;
  if v_approval.total_hours is null then
    raise exception 'No unsubmitted time entries in this period' using errcode = 'PT409';
  end if;
  update public.ledgra_timesheet_approvals set total_hours = v_approval.total_hours where id = v_approval.id;
  return v_approval;
end $$;
select app.offer('public.ledgra_submit_timesheet(uuid, date, date, text)', 'authenticated');

create function public.ledgra_decide_timesheet(p_id uuid, p_status text, p_notes text default null)
returns public.ledgra_timesheet_approvals language plpgsql security definer set search_path = '' as $$
declare v_approval public.ledgra_timesheet_approvals;
begin
  select * into v_approval from public.ledgra_timesheet_approvals where id = p_id for update;
  perform app.require_finance(v_approval.company_id, 'sales.approve');
  if v_approval.user_id = auth.uid() then
    raise exception 'Someone else decides about your own timesheet.' using errcode = '42501';
  elsif v_approval.status <> 'pending' then
    raise exception 'This timesheet was already %.', v_approval.status using errcode = 'PT409';
  elsif p_status is null or p_status not in ('approved', 'rejected') then
    raise exception 'A timesheet is approved or rejected.' using errcode = '23514';
  end if;
  update public.ledgra_timesheet_approvals set status = p_status, approved_by = auth.uid(), approved_at = now(),
    decision_notes = nullif(trim(p_notes), '') where id = p_id returning * into v_approval;
  if p_status = 'rejected' then
    update public.ledgra_time_entries set approval_status = 'unsubmitted', approval_id = null where approval_id = p_id;
  else
    update public.ledgra_time_entries set approval_status = p_status where approval_id = p_id;
  end if;
  return v_approval;
end $$;
select app.offer('public.ledgra_decide_timesheet(uuid, text, text)', 'authenticated');

-- ---------------------------------------------------------------- what projects earn and cost

-- The companies in whose workspace nobody works but the caller: there is no one who could approve their hours.
create function app.companies_of_one() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.ledgra_companies c
  where id = any (app.my_finance_companies()) and not exists (
    select from public.workspace_members where workspace_id = c.workspace_id and role <> 'guest' and user_id <> auth.uid())
$$;

-- In the company's currency, each document at its own rate. What was rejected, voided or is still a draft
-- neither cost nor earned anything.
create function public.ledgra_project_figures(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_is_alone constant boolean := p_company_id = any (app.companies_of_one());
  v_digits constant int := (select app.booked_digits(base_currency) from public.ledgra_companies where id = p_company_id);
begin
  perform app.require_finance(p_company_id, 'sales.view');
  return (
    with hours as (
      select project_id, sum(hours) as hours, sum(hours * rate) as labor,
        sum(hours) filter (where is_billable and invoice_id is null and timer_started_at is null
          and (approval_status = 'approved' or v_is_alone)) as unbilled_hours,
        sum(hours * rate) filter (where is_billable and invoice_id is null and timer_started_at is null
          and (approval_status = 'approved' or v_is_alone)) as unbilled
      from public.ledgra_time_entries where company_id = p_company_id group by 1
    ), expenses as (
      select project_id, sum(amount) as amount from app.reported_expenses(p_company_id)
      where project_id is not null and status not in ('draft', 'rejected', 'void', 'cancelled') group by 1
    ), invoiced as (
      select project_id, sum(amount) as amount from app.reported_lines(p_company_id, 'invoice')
      where project_id is not null and status not in ('draft', 'void', 'cancelled') group by 1
    )
    select coalesce(jsonb_object_agg(p.id, jsonb_build_object('logged_hours', coalesce(h.hours, 0),
      'labor_cost', coalesce(round(h.labor, v_digits), 0), 'expenses_total', coalesce(e.amount, 0), 'invoiced_total', coalesce(i.amount, 0),
      'unbilled_hours', coalesce(h.unbilled_hours, 0), 'unbilled_total', coalesce(round(h.unbilled, v_digits), 0))), '{}')
    from public.ledgra_projects p
    left join hours h on h.project_id = p.id left join expenses e on e.project_id = p.id left join invoiced i on i.project_id = p.id
    where p.company_id = p_company_id);
end $$;
select app.offer('public.ledgra_project_figures(uuid)', 'authenticated');

-- Ties an expense to a project, or to none. What its entry in the ledger says stays as it was posted.
create function public.ledgra_link_expense(p_expense_id uuid, p_project_id uuid default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_company uuid;
begin
  select company_id into v_company from public.ledgra_expenses where id = p_expense_id for update;
  perform app.require_finance(v_company, 'purchases.edit');
  if p_project_id is not null and not exists (select from public.ledgra_projects where id = p_project_id and company_id = v_company) then
    raise exception 'This project no longer exists.' using errcode = 'PT404';
  end if;
  update public.ledgra_expenses set project_id = p_project_id where id = p_expense_id;
end $$;
select app.offer('public.ledgra_link_expense(uuid, uuid)', 'authenticated');

-- ---------------------------------------------------------------- billing hours

-- A draft invoice for hours of a project, a line for each task or person (p_by) at each rate. What another
-- window billed meanwhile is refused, so that no hour is billed twice.
create function public.ledgra_bill_time(p_project_id uuid, p_entry_ids uuid[], p_by text default 'task', p_date date default null)
returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_project public.ledgra_projects;
  v_contact public.ledgra_contacts;
  v_date constant date := coalesce(p_date, (now() at time zone 'utc')::date);
  v_count int;
  v_usual jsonb;
  v_tax uuid;
  v_is_alone boolean;
  v_lines jsonb;
  v_invoice uuid;
begin
  select * into v_project from public.ledgra_projects where id = p_project_id;
  perform app.require_finance(v_project.company_id, 'sales.edit');
  if v_project.contact_id is null then
    raise exception 'Choose the project''s customer first.' using errcode = 'PT409', detail = 'contact_id';
  end if;
  perform app.lock_books(v_project.company_id);
  v_is_alone := v_project.company_id = any (app.companies_of_one());
  select * into v_contact from public.ledgra_contacts where id = v_project.contact_id;
  -- Terms and tax are those with which an invoice begins that is typed by hand.
  select coalesce(settings -> 'invoicing', '{}') into v_usual from public.ledgra_companies where id = v_project.company_id;
  select id into v_tax from public.ledgra_tax_rates
  where company_id = v_project.company_id and is_active and direction <> 'purchases'
    and (is_default or rate > 0 and rate = (v_usual ->> 'default_tax_rate')::numeric)
  order by rate > 0 and rate = coalesce((v_usual ->> 'default_tax_rate')::numeric, 0) desc, is_default desc limit 1;
  select count(*) into v_count from (
    select from public.ledgra_time_entries
    where id = any (p_entry_ids) and project_id = p_project_id and is_billable and invoice_id is null and timer_started_at is null
      and (approval_status = 'approved' or v_is_alone)
    for update) found;
  if v_count = 0 or v_count <> cardinality(p_entry_ids) then
    raise exception 'Some of these hours were billed or changed meanwhile. Look through them again.' using errcode = 'PT409';
  end if;
  select jsonb_agg(jsonb_build_object('description', v_project.name || coalesce(': ' || label, ''), 'quantity', hours, 'unit_price', rate,
    'project_id', p_project_id, 'tax_rate_id', v_tax) order by label, rate)
  into v_lines from (
    select case p_by when 'person' then app.person_label(e.user_id) else t.name end as label, e.rate, sum(e.hours) as hours
    from public.ledgra_time_entries e left join public.ledgra_project_tasks t on t.id = e.task_id
    where e.id = any (p_entry_ids) group by 1, 2) lines;
  v_invoice := app.save_document(v_project.company_id, 'invoice', jsonb_build_object('contact_id', v_project.contact_id,
    'issue_date', v_date, 'due_date', v_date + coalesce(v_contact.payment_terms, (v_usual ->> 'payment_terms_days')::int, 30)), v_lines);
  update public.ledgra_time_entries set invoice_id = v_invoice where id = any (p_entry_ids);
  return app.document_row('invoice', v_invoice);
end $$;
select app.offer('public.ledgra_bill_time(uuid, uuid[], text, date)', 'authenticated');

-- The hours of an invoice that is thrown away or void can be billed anew. A cancelled one may become a draft
-- again, so it keeps them.
create function app.free_billed_time() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_time_entries set invoice_id = null where invoice_id = old.id;
  return case tg_op when 'DELETE' then old else new end;
end $$;
create trigger free_time before delete on public.ledgra_invoices for each row execute function app.free_billed_time();
create trigger free_time_of_void after update of status on public.ledgra_invoices for each row
  when (new.status = 'void' and old.status <> 'void') execute function app.free_billed_time();

select app.announce('public.ledgra_projects', 'public.ledgra_project_members', 'public.ledgra_project_tasks',
  'public.ledgra_time_entries', 'public.ledgra_timesheet_approvals');

-- ---------------------------------------------------------------- loans

create table public.ledgra_loan_applications (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  status text not null default 'draft'
    check (status in ('draft', 'submitted', 'under_review', 'additional_info', 'approved', 'rejected', 'withdrawn')),
  submitted_at timestamptz,
  assignee_id uuid references auth.users (id) on delete set null,
  legal_name text,
  trade_name text,
  registration_number text,
  country text,
  industry text,
  website text check (website ~* '^https?://'),
  employee_count integer check (employee_count >= 0),
  loan_type text not null default 'term_loan',
  requested_amount numeric check (requested_amount > 0),
  currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$'),
  term_months integer check (term_months between 1 and 480),
  purpose text check (length(purpose) <= 5000),
  contact_name text,
  contact_title text,
  contact_email text,
  contact_phone text,
  annual_revenue numeric check (annual_revenue >= 0),
  monthly_revenue numeric check (monthly_revenue >= 0),
  monthly_expenses numeric check (monthly_expenses >= 0),
  existing_debt numeric check (existing_debt >= 0),
  cash_on_hand numeric check (cash_on_hand >= 0),
  accounts_receivable numeric check (accounts_receivable >= 0),
  accounts_payable numeric check (accounts_payable >= 0),
  -- The company's papers: a list of id, key, name, size and contentType.
  papers jsonb not null default '[]' check (jsonb_typeof(papers) = 'array' and jsonb_array_length(papers) <= 50)
);
select app.touches('public.ledgra_loan_applications');
create index on public.ledgra_loan_applications (workspace_id, created_at desc, id);
create index on public.ledgra_loan_applications (created_by);
select app.keep_amounts_finite('public.ledgra_loan_applications');

-- An application is its applicant's alone until it is handed in. Then the workspace's admins see it, and the
-- one it is given to.
select app.lock_table('public.ledgra_loan_applications');
create policy read on public.ledgra_loan_applications for select to authenticated using (
  workspace_id = any ((select app.my_workspaces())::uuid[]) and (
    created_by = (select auth.uid())
    or status <> 'draft' and (assignee_id = (select auth.uid()) or workspace_id = any ((select app.my_workspaces('admin'))::uuid[]))));
create policy add on public.ledgra_loan_applications for insert to authenticated with check (
  created_by = (select auth.uid()) and workspace_id = any ((select app.my_workspaces('editor'))::uuid[]));
create policy change on public.ledgra_loan_applications for update to authenticated using (
  created_by = (select auth.uid()) and status in ('draft', 'additional_info', 'withdrawn')
  and workspace_id = any ((select app.my_workspaces('editor'))::uuid[]));
create policy remove on public.ledgra_loan_applications for delete to authenticated using (
  created_by = (select auth.uid()) and status = 'draft' and workspace_id = any ((select app.my_workspaces('editor'))::uuid[]));
select app.hide_from_held_back('public.ledgra_loan_applications');
-- The status, its times and the reviewer change through the functions below.
do $$
declare
  v_form constant text := (
    select string_agg(quote_ident(attname), ', ') from pg_attribute
    where attrelid = 'public.ledgra_loan_applications'::regclass and attnum > 0
      and attname <> all ('{id,workspace_id,created_by,created_at,updated_at,status,submitted_at,assignee_id}'));
begin
  revoke insert, update on public.ledgra_loan_applications from authenticated;
  execute format('grant insert (id, workspace_id, %s) on public.ledgra_loan_applications to authenticated', v_form);
  execute format('grant update (%s) on public.ledgra_loan_applications to authenticated', v_form);
end $$;

create table public.ledgra_loan_decisions (
  id uuid primary key default gen_random_uuid(),
  loan_application_id uuid not null references public.ledgra_loan_applications (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  from_status text not null,
  to_status text not null,
  notes text check (length(notes) <= 5000),
  reviewer_id uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default clock_timestamp()
);
create index on public.ledgra_loan_decisions (loan_application_id);
create index on public.ledgra_loan_decisions (workspace_id, created_at desc, id);
select app.lock_table('public.ledgra_loan_decisions');
select app.only_read('public.ledgra_loan_decisions');
create policy read on public.ledgra_loan_decisions for select to authenticated
  using (loan_application_id in (select id from public.ledgra_loan_applications));
select app.announce('public.ledgra_loan_applications', 'public.ledgra_loan_decisions');

-- The application for a change of its status, which waits for others under way.
create function app.take_loan(p_id uuid) returns public.ledgra_loan_applications
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_loan_applications;
begin
  select * into v from public.ledgra_loan_applications where id = p_id for update;
  if v.id is null or not v.workspace_id = any (app.my_workspaces()) then
    raise exception 'This application no longer exists.' using errcode = 'PT404';
  end if;
  return v;
end $$;

create function app.require_applicant(v public.ledgra_loan_applications) returns void language plpgsql set search_path = '' as $$
begin
  if v.created_by is distinct from auth.uid() then
    raise exception 'Only the applicant does this.' using errcode = '42501';
  end if;
end $$;

create function public.ledgra_submit_loan(p_id uuid) returns public.ledgra_loan_applications
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_loan_applications := app.take_loan(p_id);
  v_missing text;
begin
  perform app.require_applicant(v);
  if v.status not in ('draft', 'additional_info', 'withdrawn') then
    raise exception 'This application is with its reviewers already.' using errcode = 'PT409';
  end if;
  select string_agg(label, ', ' order by n) into v_missing from (values
    (1, 'legal name', v.legal_name), (2, 'amount', v.requested_amount::text), (3, 'term', v.term_months::text), (4, 'purpose', v.purpose),
    (5, 'contact''s name', v.contact_name), (6, 'contact''s title', v.contact_title), (7, 'contact''s e-mail', v.contact_email),
    (8, 'contact''s phone', v.contact_phone), (9, 'annual revenue', v.annual_revenue::text), (10, 'monthly revenue', v.monthly_revenue::text),
    (11, 'monthly expenses', v.monthly_expenses::text), (12, 'existing debt', v.existing_debt::text), (13, 'cash on hand', v.cash_on_hand::text),
    (14, 'accounts receivable', v.accounts_receivable::text), (15, 'accounts payable', v.accounts_payable::text)) f (n, label, given)
  where coalesce(trim(given), '') = '';
  if v_missing is not null then
    raise exception 'Still missing: %.', v_missing using errcode = '23514';
  end if;
  update public.ledgra_loan_applications set status = 'submitted', submitted_at = now() where id = p_id returning * into v;
  return v;
end $$;
select app.offer('public.ledgra_submit_loan(uuid)', 'authenticated');

create function public.ledgra_withdraw_loan(p_id uuid) returns public.ledgra_loan_applications
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_loan_applications := app.take_loan(p_id);
begin
  perform app.require_applicant(v);
  if v.status in ('rejected', 'withdrawn') then
    raise exception 'This application is % already.', v.status using errcode = 'PT409';
  end if;
  update public.ledgra_loan_applications set status = 'withdrawn' where id = p_id returning * into v;
  return v;
end $$;
select app.offer('public.ledgra_withdraw_loan(uuid)', 'authenticated');

-- The letters of both functions are written by the server, which looks up whom they go to.
create function public.ledgra_assign_loan(p_id uuid, p_assignee_id uuid default null) returns public.ledgra_loan_applications
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_loan_applications := app.take_loan(p_id);
  v_before constant uuid := v.assignee_id;
begin
  if v.status = 'draft' or not v.workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only an admin of the workspace chooses who reviews an application.' using errcode = '42501';
  elsif p_assignee_id = v.created_by then
    raise exception 'Nobody reviews their own application.' using errcode = '23514';
  elsif p_assignee_id is not null and not exists (
    select from public.workspace_members where workspace_id = v.workspace_id and user_id = p_assignee_id and role <> 'guest') then
    raise exception 'Only people of the workspace review its applications.' using errcode = '23514';
  end if;
  update public.ledgra_loan_applications set assignee_id = p_assignee_id where id = p_id returning * into v;
  if p_assignee_id is distinct from v_before and p_assignee_id <> auth.uid() then
    perform public.schedule_work('ledgra-loan-assignment', jsonb_build_object('application_id', p_id, 'assignee_id', p_assignee_id,
      'assigner_id', auth.uid()), now(), format('ledgra-loan-assignment-%s-%s-%s', p_id, p_assignee_id, v.updated_at));
  end if;
  return v;
end $$;
select app.offer('public.ledgra_assign_loan(uuid, uuid)', 'authenticated');

-- Records a decision and takes the application there. The steps are those of src/lib/lending/loanStatus.ts.
-- Decided is what the reviewer saw: an application that moved on meanwhile is refused.
create function public.ledgra_decide_loan(p_id uuid, p_from text, p_to text, p_notes text default null)
returns public.ledgra_loan_decisions language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_loan_applications := app.take_loan(p_id);
  v_steps constant jsonb := '{"submitted": ["under_review", "additional_info", "approved", "rejected"],
    "under_review": ["additional_info", "approved", "rejected"], "additional_info": ["under_review", "rejected"],
    "approved": ["under_review"], "rejected": ["under_review"]}';
  v_decision public.ledgra_loan_decisions;
begin
  if v.created_by = auth.uid() then
    raise exception 'Nobody decides about their own application.' using errcode = '42501';
  elsif v.status = 'draft' or v.assignee_id is distinct from auth.uid() and not v.workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only reviewers decide about an application.' using errcode = '42501';
  elsif v.status is distinct from p_from then
    raise exception 'This application changed meanwhile: it is % now.', replace(v.status, '_', ' ') using errcode = 'PT409';
  elsif not coalesce(v_steps -> v.status ? p_to, false) then
    raise exception 'An application that is % can''t become %.', replace(v.status, '_', ' '), replace(p_to, '_', ' ') using errcode = 'PT409';
  end if;
  insert into public.ledgra_loan_decisions (loan_application_id, workspace_id, from_status, to_status, notes, reviewer_id)
  values (p_id, v.workspace_id, v.status, p_to, nullif(trim(p_notes), ''), auth.uid()) returning * into v_decision;
  update public.ledgra_loan_applications set status = p_to where id = p_id;
  if coalesce(v.contact_email, '') <> '' then
    perform public.schedule_work('ledgra-loan-decision', jsonb_build_object('decision_id', v_decision.id), now(),
      'ledgra-loan-decision-' || v_decision.id);
  end if;
  return v_decision;
end $$;
select app.offer('public.ledgra_decide_loan(uuid, text, text, text)', 'authenticated');

-- ---------------------------------------------------------------- the papers of a loan

-- Adds papers and takes one away, as far as the row rules let the caller change the application.
create function public.ledgra_change_loan_papers(p_id uuid, p_added jsonb default '[]', p_removed text default null) returns void
language plpgsql set search_path = '' as $$
begin
  update public.ledgra_loan_applications set papers = (
    select coalesce(jsonb_agg(paper order by n), '[]') from jsonb_array_elements(papers) with ordinality p (paper, n)
    where paper ->> 'id' is distinct from p_removed) || p_added
  where id = p_id;
  if not found then
    raise exception 'This application can no longer be changed.' using errcode = '42501';
  end if;
end $$;
select app.offer('public.ledgra_change_loan_papers(uuid, jsonb, text)', 'authenticated');

-- "<workspace>/fiscora/loans/<application>/…" is for those who see the application, and changes only while its
-- applicant may change it.
create function app.may_use_loan_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path cross join lateral (select string_to_array(path, '/') as parts) p
    where parts[2] = 'fiscora' and parts[3] = 'loans' and not exists (
      select from public.ledgra_loan_applications a
      where a.id::text = parts[4] and a.workspace_id::text = parts[1] and a.workspace_id = any (app.my_workspaces())
        and a.workspace_id <> all (app.my_reduced_workspaces()) and case
          when p_write then a.created_by = auth.uid() and a.status in ('draft', 'additional_info', 'withdrawn')
          else a.created_by = auth.uid()
            or a.status <> 'draft' and (a.assignee_id = auth.uid() or a.workspace_id = any (app.my_workspaces('admin'))) end))
$$;
alter function public.may_use_files(text[], boolean) set schema app;
alter function app.may_use_files(text[], boolean) rename to may_use_files_but_loans;
revoke all on function app.may_use_files_but_loans(text[], boolean) from public, anon, authenticated, service_role;
create function public.may_use_files(p_paths text[], p_write boolean default false) returns boolean
language sql stable security definer set search_path = '' as $$
  select app.may_use_files_but_loans(p_paths, p_write) and app.may_use_loan_files(p_paths, p_write)
$$;
select app.offer('public.may_use_files(text[], boolean)', 'authenticated');

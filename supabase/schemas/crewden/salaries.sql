-- What somebody earned on a day: the latest salary that held by then, or the first that is known.
create or replace function app.salary_on(p_employee_id uuid, p_day date) returns public.crewden_salaries language sql stable security definer set search_path = '' as $$
  select s from public.crewden_salaries s where employee_id = p_employee_id
  order by from_day > p_day, case when from_day <= p_day then p_day - from_day else from_day - p_day end limit 1
$$;

-- In which money somebody is paid where nothing else was agreed: that of the country where payroll taxes them, else the company's.
create or replace function app.pay_currency(p_employee_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select coalesce(e.salary_currency, (
    select app.payroll_currency(country) from public.ledgra_employees where crewden_id = e.id and country is not null order by created_at, id limit 1),
    app.home_currency(e.workspace_id))
  from public.crewden_employees e where e.id = p_employee_id
$$;

create or replace function app.home_currency(p_workspace_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select coalesce((select app.payroll_currency(address ->> 'country') from public.ledgra_companies where workspace_id = p_workspace_id order by created_at, id limit 1),
    app.people_currency(p_workspace_id))
$$;

-- Where payroll works taxes out, as src/lib/payroll/countries.ts has it.
create or replace function app.payroll_currency(p_country text) returns text language sql immutable set search_path = '' as $$
  select case upper(trim(p_country)) when 'US' then 'USD' when 'UNITED STATES' then 'USD' when 'IN' then 'INR' when 'INDIA' then 'INR'
    when 'UK' then 'GBP' when 'GB' then 'GBP' when 'UNITED KINGDOM' then 'GBP' when 'AE' then 'AED' when 'UNITED ARAB EMIRATES' then 'AED'
    when 'SA' then 'SAR' when 'SAUDI ARABIA' then 'SAR' end
$$;

-- A salary holds from a day on, in its own money. One that lies ahead shows in the record when its day has come.
create or replace function public.crewden_set_salary(
  p_employee_id uuid, p_salary numeric, p_from date, p_reason text default null, p_currency text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare e public.crewden_employees;
begin
  select * into e from public.crewden_employees where id = p_employee_id and workspace_id = any (app.my_pay_workspaces('payroll.edit')) for update;
  if e.id is null then raise exception 'Your role doesn''t allow you to change what people earn.' using errcode = '42501'; end if;
  if e.id = any (app.my_judged_people()) then raise exception 'Somebody else decides what you earn.' using errcode = '42501'; end if;
  perform app.note_salary(e, p_salary, p_from, p_reason, p_currency);
end $$;
select app.offer('public.crewden_set_salary(uuid,numeric,date,text,text)', 'authenticated');

create or replace function app.note_salary(e public.crewden_employees, p_salary numeric, p_from date, p_reason text, p_currency text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.crewden_salaries (workspace_id, employee_id, from_day, salary, currency, reason)
  values (e.workspace_id, e.id, p_from, p_salary, coalesce(p_currency, app.pay_currency(e.id)), p_reason)
  on conflict (employee_id, from_day) do update
    set salary = excluded.salary, currency = excluded.currency, reason = excluded.reason, created_by = auth.uid();
  perform app.show_salary(e.id);
end $$;

-- Somebody's record shows what they earn today.
create or replace function app.show_salary(p_employee_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.crewden_employees e set salary = s.salary, salary_currency = s.currency
  from (select (app.salary_on(id, app.people_day(workspace_id))).* from public.crewden_employees where id = p_employee_id) s
  where e.id = p_employee_id and (e.salary, e.salary_currency) is distinct from (s.salary, s.currency)
$$;

create or replace function public.crewden_drop_salary(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v public.crewden_salaries;
begin
  delete from public.crewden_salaries where id = p_id and from_day > app.people_day(workspace_id) and workspace_id = any (app.my_pay_workspaces('payroll.edit'))
    and employee_id <> all (app.my_judged_people()) returning * into v;
  if v.id is null then raise exception 'Only a salary that lies ahead can be taken back.' using errcode = '42501'; end if;
end $$;
select app.offer('public.crewden_drop_salary(uuid)', 'authenticated');

-- Whoever writes a salary into the record itself means it from today on, or from the first day.
create or replace function app.keep_salary() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_today constant date := app.people_day(new.workspace_id);
begin
  if new.salary is not null and new.salary is distinct from (app.salary_on(new.id, v_today)).salary then
    perform app.note_salary(new, new.salary, case tg_op when 'INSERT' then coalesce(new.hire_date, v_today) else v_today end, null, new.salary_currency);
  end if;
  return null;
end $$;

-- With a transfer come the new job, the department of that name, and the new pay. One that is corrected takes along whoever still
-- stands where it put them. One that is deleted brings none, until the day on which it was carried out is over.
create or replace function app.follow_transfer() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.people_day(coalesce(new.workspace_id, old.workspace_id));
  v_is_same_pay constant boolean := tg_op = 'UPDATE'
    and (new.employee_id, new.effective_date, new.salary_after, new.currency) is not distinct from (old.employee_id, old.effective_date, old.salary_after, old.currency);
  v_is_followed boolean := true;
  e public.crewden_employees;
begin
  if v_is_same_pay and (new.to_position, new.to_department) is not distinct from (old.to_position, old.to_department) then return null; end if;
  if tg_op = 'UPDATE' or tg_op = 'DELETE'
    and coalesce((old.applied_at at time zone app.workspace_zone(old.workspace_id))::date >= v_today, true) then
    if not v_is_same_pay then perform app.take_transfer_pay_back(old); end if;
    v_is_followed := old.applied_at is null or app.take_transfer_back(old);
  end if;
  if tg_op = 'DELETE' then
    delete from app.transfer_traces where transfer_id = old.id;
    return null;
  end if;
  select * into e from public.crewden_employees where id = new.employee_id;
  if e.id is null then return null; end if;
  if new.salary_after > 0 and not v_is_same_pay then
    insert into app.transfer_traces as t (transfer_id, salary)
    values (new.id, (select to_jsonb(s) from public.crewden_salaries s where employee_id = e.id and from_day = new.effective_date))
    on conflict (transfer_id) do update set salary = excluded.salary;
    perform app.note_salary(e, new.salary_after, new.effective_date, 'Transfer', new.currency);
  end if;
  if not v_is_followed and new.employee_id is not distinct from old.employee_id then return null; end if;
  if new.effective_date <= v_today then
    perform app.apply_transfer(new);
  elsif new.applied_at is not null then
    update public.crewden_transfers set applied_at = null where id = new.id;
  end if;
  return null;
end $$;

create or replace function app.apply_transfer(t public.crewden_transfers) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_was public.crewden_employees;
  v_is public.crewden_employees;
begin
  select * into v_was from public.crewden_employees where id = t.employee_id for update;
  update public.crewden_employees e set job_title = coalesce(t.to_position, e.job_title),
    department_id = coalesce((select id from public.crewden_departments where workspace_id = t.workspace_id and app.name_key(name) = app.name_key(t.to_department) limit 1), e.department_id)
  where e.id = t.employee_id returning * into v_is;
  insert into app.transfer_traces (transfer_id, was, is_now)
  values (t.id, jsonb_build_array(v_was.job_title, v_was.department_id), jsonb_build_array(v_is.job_title, v_is.department_id))
  on conflict (transfer_id) do update set was = excluded.was, is_now = excluded.is_now;
  update public.crewden_transfers set applied_at = coalesce(applied_at, now()) where id = t.id;
end $$;

-- Puts somebody back where they stood before a transfer. False where they have moved on since, and stay.
create or replace function app.take_transfer_back(t public.crewden_transfers) returns boolean language plpgsql security definer set search_path = '' as $$
begin
  update public.crewden_employees e set job_title = v.was ->> 0,
    department_id = (select id from public.crewden_departments where id = (v.was ->> 1)::uuid)
  from app.transfer_traces v
  where v.transfer_id = t.id and e.id = t.employee_id and v.is_now = jsonb_build_array(e.job_title, e.department_id);
  return found;
end $$;

-- The pay of a transfer goes, and what had been agreed for the same day holds again.
create or replace function app.take_transfer_pay_back(t public.crewden_transfers) returns void language plpgsql security definer set search_path = '' as $$
begin
  delete from public.crewden_salaries
  where employee_id = t.employee_id and from_day = t.effective_date and salary = t.salary_after and reason = 'Transfer';
  if found then
    insert into public.crewden_salaries
    select s.* from app.transfer_traces v cross join jsonb_populate_record(null::public.crewden_salaries, v.salary) s
    -- They may go themselves, or the whole workspace.
    join public.crewden_employees e on e.id = s.employee_id join public.workspaces w on w.id = e.workspace_id
    where v.transfer_id = t.id and s.employee_id = t.employee_id and s.from_day = t.effective_date;
  end if;
  perform app.show_salary(t.employee_id);
end $$;

-- A transfer that lies ahead names its department. So does one that is carried out, as it was called then.
create or replace function app.rename_in_transfers() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.crewden_transfers set to_department = new.name
  where workspace_id = new.workspace_id and applied_at is null and app.name_key(to_department) = app.name_key(old.name);
  return null;
end $$;

-- What payroll needs of people beside their records: what they earned when, when they were away without pay, and what was
-- agreed on top. An adjustment is proposed until a pay run has it, and says which while that is a draft; one that comes back,
-- in every run.
create or replace function app.pay_facts(p_people uuid[]) returns table (employee_id uuid, facts jsonb)
language sql stable security definer set search_path = '' as $$
  with salaries as (
    select s.employee_id, jsonb_agg(jsonb_build_object('from', from_day, 'salary', salary, 'currency', currency) order by from_day) as list
    from public.crewden_salaries s where s.employee_id = any (p_people) group by 1
  ), unpaid as (
    select s.employee_id, jsonb_agg(jsonb_build_object('start_date', from_day, 'end_date', until_day)) as list
    from public.crewden_sabbaticals s cross join lateral (
      select coalesce(actual_start_date, planned_start_date) as from_day, coalesce(actual_end_date, planned_end_date, '2999-12-31') as until_day) d
    where s.employee_id = any (p_people) and pay_status = 'unpaid' and status = any ('{approved,active,completed}') and from_day <= until_day group by 1
  ), taken as materialized (
    select agreed as id, l.pay_run_id, r.status from unnest(p_people) person join public.ledgra_pay_run_lines l on l.employee_id = 'hr-' || person
    join public.ledgra_pay_runs r on r.id = l.pay_run_id cross join unnest(l.adjustment_ids) agreed where l.adjustment_ids <> '{}'
  ), adjustments as (
    select a.employee_id, jsonb_agg(jsonb_build_object('id', a.id, 'amount', amount, 'currency', currency, 'kind', adjustment_type,
      'percentage', case when calculation_method = 'percentage' then percentage end,
      'is_untaxed', adjustment_type = 'reimbursement' or tax_treatment = 'non_taxable' or not is_taxable,
      'day', coalesce(effective_date, created_at::date), 'is_recurring', is_recurring, 'pay_run_id', t.pay_run_id) order by effective_date, a.id) as list
    from public.crewden_payroll_adjustments a left join taken t on t.id = a.id and not a.is_recurring
    where a.employee_id = any (p_people) and a.status = 'approved' and coalesce(t.status, 'draft') = 'draft' group by 1
  )
  select id, jsonb_build_object('salaries', coalesce(s.list, '[]'), 'unpaid', coalesce(u.list, '[]'), 'adjustments', coalesce(a.list, '[]'))
  from unnest(p_people) id left join salaries s on s.employee_id = id left join unpaid u on u.employee_id = id
  left join adjustments a on a.employee_id = id
$$;

-- What was agreed once and is in an approved pay run is what was paid. Only words about it may still change.
create or replace function app.keep_paid_adjustment() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_words constant text[] := '{description,justification,notes,cost_center,category,updated_at}';
  v_run text;
begin
  if tg_op = 'UPDATE' and to_jsonb(new) - v_words = to_jsonb(old) - v_words then return new; end if;
  select r.run_number into v_run from public.ledgra_pay_run_lines l join public.ledgra_pay_runs r on r.id = l.pay_run_id
  where l.employee_id = 'hr-' || old.employee_id and l.adjustment_ids <> '{}' and l.adjustment_ids @> array[old.id] and r.status <> 'draft' limit 1;
  if found then raise exception 'This is in pay run % and stays as it is.', v_run using errcode = 'PT409'; end if;
  return coalesce(new, old);
end $$;

-- Somebody's own payslips, from every company that paid them, the newest first.
create or replace function public.crewden_my_payslips(p_workspace_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  with mine as (
    select 'hr-' || id as id from public.crewden_employees where workspace_id = p_workspace_id and id = any ((select app.my_paper_people())::uuid[])
    union select e.id::text from public.ledgra_employees e where e.crewden_id = any ((select app.my_paper_people())::uuid[])
  )
  select coalesce(jsonb_agg(jsonb_build_object('id', l.id, 'period_start', r.pay_period_start, 'period_end', r.pay_period_end, 'paid_on', r.paid_on,
    'currency', r.currency, 'gross_pay', l.gross_pay, 'net_pay', l.net_pay, 'payslip_id', (
      select id from public.ledgra_payslips p where p.pay_run_line_id = l.id order by created_at desc limit 1)) order by r.pay_period_end desc, l.id), '[]')
  from mine join public.ledgra_pay_run_lines l on l.employee_id = mine.id join public.ledgra_pay_runs r on r.id = l.pay_run_id
  join public.ledgra_companies c on c.id = r.company_id and c.workspace_id = p_workspace_id
  where r.status = 'paid'
$$;
select app.offer('public.crewden_my_payslips(uuid)', 'authenticated');

-- The paper itself, as a data address.
create or replace function public.crewden_my_payslip(p_payslip_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select p.pdf_data from public.ledgra_payslips p join public.ledgra_pay_runs r on r.id = p.pay_run_id
  join public.ledgra_companies c on c.id = r.company_id
  where p.id = p_payslip_id and r.status = 'paid' and p.employee_id in (
    select 'hr-' || h.id from public.crewden_employees h where h.workspace_id = c.workspace_id and h.id = any ((select app.my_paper_people())::uuid[])
    union select e.id::text from public.ledgra_employees e join public.crewden_employees h on h.id = e.crewden_id
    where h.workspace_id = c.workspace_id and h.id = any ((select app.my_paper_people())::uuid[]))
$$;
select app.offer('public.crewden_my_payslip(uuid)', 'authenticated');

-- Approves a pay run and pays it, or neither. Whoever is appointed to pay in HR has no place in the books; what follows is
-- posted for them. p_exchange_rate is for books without a rate of their own; p_paid_on, where it isn't the planned day.
create or replace function public.crewden_process_pay_run(
  p_id uuid, p_net_total numeric, p_bank_account_id uuid, p_exchange_rate numeric default null, p_paid_on date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_pay_runs;
begin
  if not exists (select from public.ledgra_pay_runs where id = p_id and company_id = any (app.my_paying_companies())) then
    raise exception 'Your role doesn''t allow you to pay people.' using errcode = '42501';
  end if;
  v := app.take_pay_run(p_id, null);
  if v.status = 'draft' then
    perform app.move_pay_run(p_id, 'approved', jsonb_strip_nulls(jsonb_build_object('net_total', p_net_total, 'exchange_rate',
      case when coalesce(v.exchange_rate, app.exchange_rate(v.company_id, v.currency, v.payment_date)) is null then p_exchange_rate end)));
  end if;
  perform app.move_pay_run(p_id, 'paid', jsonb_build_object('net_total', p_net_total, 'bank_account_id', p_bank_account_id, 'date', p_paid_on));
end $$;
select app.offer('public.crewden_process_pay_run(uuid,numeric,uuid,numeric,date)', 'authenticated');

-- What a company can pay from, by name alone.
create or replace function public.crewden_paying_accounts(p_company_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', id, 'account_name', account_name, 'currency', currency) order by account_name, id), '[]')
  from public.ledgra_bank_accounts where company_id = p_company_id and is_active and company_id = any (app.my_paying_companies())
$$;
select app.offer('public.crewden_paying_accounts(uuid)', 'authenticated');

-- Days without pay, entered by those in HR who look after pay. Payroll takes them off as it does its own.
create or replace function app.require_pay_of(p_employee_id uuid) returns public.crewden_employees
language plpgsql security definer set search_path = '' as $$
declare e public.crewden_employees;
begin
  select * into e from public.crewden_employees where id = p_employee_id and workspace_id = any (app.my_pay_workspaces('payroll.edit'));
  if e.id is null then raise exception 'Your role doesn''t allow you to change what people earn.' using errcode = '42501'; end if;
  if e.id = any (app.my_judged_people()) then raise exception 'Somebody else decides what you earn.' using errcode = '42501'; end if;
  return e;
end $$;

create or replace function public.crewden_unpaid_days(p_employee_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', l.id, 'start_date', start_date, 'end_date', end_date, 'days', days, 'notes', l.notes) order by start_date desc, l.id), '[]')
  from public.crewden_employees e join public.ledgra_leave_records l on l.employee_id = 'hr-' || e.id and l.unpaid
  join public.ledgra_companies c on c.id = l.company_id and c.workspace_id = e.workspace_id
  where e.id = p_employee_id and (e.id = any (app.my_people()) or e.workspace_id = any (app.my_pay_workspaces('payroll.view')))
$$;
select app.offer('public.crewden_unpaid_days(uuid)', 'authenticated');

create or replace function public.crewden_add_unpaid_days(p_employee_id uuid, p_from date, p_until date, p_days numeric, p_notes text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  e constant public.crewden_employees := app.require_pay_of(p_employee_id);
  v_company constant uuid := app.paying_company(e);
begin
  if v_company is null then raise exception 'Payroll has no company here yet.' using errcode = 'PT409';
  elsif not coalesce(p_until >= p_from and p_days > 0 and p_days <= p_until - p_from + 1, false) then
    raise exception 'Enter the first and the last day, and no more days than lie between them.' using errcode = '23514';
  elsif exists (
    select from public.ledgra_leave_records where company_id = v_company and employee_id = 'hr-' || e.id and unpaid and start_date <= p_until and end_date >= p_from) then
    raise exception 'Leave without pay is recorded for some of these days already.' using errcode = '23514';
  end if;
  insert into public.ledgra_leave_records (company_id, employee_id, start_date, end_date, days, unpaid, notes)
  values (v_company, 'hr-' || e.id, p_from, p_until, p_days, true, nullif(trim(p_notes), ''));
end $$;
select app.offer('public.crewden_add_unpaid_days(uuid,date,date,numeric,text)', 'authenticated');

create or replace function public.crewden_drop_unpaid_days(p_employee_id uuid, p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare e constant public.crewden_employees := app.require_pay_of(p_employee_id);
begin
  delete from public.ledgra_leave_records l using public.ledgra_companies c
  where l.id = p_id and l.employee_id = 'hr-' || e.id and l.unpaid and c.id = l.company_id and c.workspace_id = e.workspace_id;
  if not found then raise exception 'These days are no longer there.' using errcode = 'PT404'; end if;
end $$;
select app.offer('public.crewden_drop_unpaid_days(uuid,uuid)', 'authenticated');

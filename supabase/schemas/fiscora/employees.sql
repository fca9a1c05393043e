create or replace function app.is_on_payroll(p_hr_id uuid) returns boolean language sql stable security definer set search_path = '' as $$
  select exists (select from public.ledgra_employees where crewden_id = p_hr_id)
$$;

-- Deleted and added anew, a colleague would have lost their pay and could get another address.
create or replace function app.keep_on_payroll() returns trigger language plpgsql set search_path = '' as $$
begin
  if (app.is_on_payroll(old.id) or old.salary is not null) and not old.workspace_id = any (app.my_pay_workspaces('payroll.edit')) then
    raise exception '% is paid here. Whoever looks after pay can delete this record.', old.first_name using errcode = '42501';
  end if;
  return old;
end $$;

-- Numbers are never logged, but that one was changed is: an account exchanged for the day on which the bank's
-- file is made would leave no trace.
create or replace function app.log_pay_details() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_old constant jsonb := to_jsonb(old);
  v_new constant jsonb := to_jsonb(new);
  v_changed constant text[] := array(select column_name from unnest(tg_argv) column_name where v_new -> column_name <> v_old -> column_name);
begin
  if v_changed <> '{}' then
    perform app.log_finance(new.company_id, 'employee', new.id::text, 'updated',
      jsonb_build_object('name', new.name, 'changed', v_changed), 'payroll');
  end if;
  return null;
end $$;

-- Whoever looks after people enters where they are paid. Another account takes the right to pay, whether it is written over
-- the first one, beside it, or comes with a record that is tied to somebody else.
create or replace function app.guard_pay_account() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_employees := case when tg_op = 'DELETE' then old else new end;
  v_old constant text := case when tg_op <> 'INSERT' then app.pay_account(old) end;
  v_person constant uuid := app.person_of_details(v);
  v_is_refused boolean := false;
begin
  if array[v.company_id, coalesce(old.company_id, v.company_id)] <@ app.my_finance_companies('payroll.post') then return v; end if;
  if v_old is not null then
    v_is_refused := tg_op = 'DELETE' or app.pay_account(new) is distinct from v_old or v_person is distinct from app.person_of_details(old)
      or new.company_id <> old.company_id;
  elsif v_person is not null and app.pay_account(v) is not null then
    v_is_refused := exists (
      select from public.ledgra_employees e where e.company_id = v.company_id and e.id <> v.id and app.pay_account(e) is not null
        and e.crewden_id = v_person
    ) or exists (
      select from public.ledgra_employees e where e.company_id = v.company_id and e.id <> v.id and app.pay_account(e) is not null
        and e.crewden_id is null and lower(trim(e.email)) = (select lower(trim(email)) from public.crewden_employees where id = v_person));
  end if;
  if v_is_refused then
    raise exception 'Only those who pay change where % is paid.', coalesce(old.name, v.name) using errcode = '42501';
  end if;
  return v;
end $$;

-- Pay details belong to somebody of the same workspace. From elsewhere they would say where a stranger's claims go, and in which
-- money their salary is.
create or replace function app.keep_paid_here() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if not exists (
    select from public.crewden_employees h join public.ledgra_companies c on c.workspace_id = h.workspace_id
    where h.id = new.crewden_id and c.id = new.company_id)
  then
    raise exception 'This person doesn''t work here.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.pay_account(e public.ledgra_employees) returns text language sql immutable set search_path = '' as $$
  select case when trim(concat(e.bank_iban, e.bank_account_number)) <> '' then concat_ws('|', e.bank_iban, e.bank_account_number, e.bank_routing_number) end
$$;

-- Whose pay details a record holds: whom it was entered for, else whoever in HR has its address.
create or replace function app.person_of_details(e public.ledgra_employees) returns uuid language sql stable security definer set search_path = '' as $$
  select coalesce(e.crewden_id, (
    select h.id from public.ledgra_companies c
    join public.crewden_employees h on h.workspace_id = c.workspace_id and lower(trim(h.email)) = lower(trim(e.email))
    where c.id = e.company_id and trim(e.email) <> '' limit 1))
$$;

-- Writes a leave together with what it leaves of others, the others first. One without any day left goes.
create or replace function public.ledgra_save_leave(p_company_id uuid, p_leave jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v_leave jsonb;
begin
  perform app.require_finance(p_company_id, 'payroll.edit');
  if jsonb_array_length(p_leave) > 100 then raise exception 'At most 100 times away at once.' using errcode = '22023'; end if;
  for v_leave in select value from jsonb_array_elements(p_leave) loop
    perform app.require_keys(v_leave, '{id,employee_id,leave_type_id,start_date,end_date,days,unpaid,notes}');
    if v_leave ->> 'id' is not null and not exists (
      select from public.ledgra_leave_records where id = (v_leave ->> 'id')::uuid and company_id = p_company_id)
    then
      raise exception 'This leave no longer exists.' using errcode = 'PT404';
    elsif (v_leave ->> 'days')::numeric = 0 then
      delete from public.ledgra_leave_records where id = (v_leave ->> 'id')::uuid;
    else
      perform app.write_row('ledgra_leave_records', v_leave || jsonb_build_object('company_id', p_company_id));
    end if;
  end loop;
end $$;
select app.offer('public.ledgra_save_leave(uuid,jsonb)', 'authenticated');

-- A day belongs to one leave. The row rules are asked after this one. Whoever they refuse must not learn from it who is away.
create or replace function app.guard_leave() returns trigger language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_leave_records;
begin
  if auth.uid() is not null and not new.company_id = any (app.my_finance_companies('payroll.edit')) then return new; end if;
  select * into v from public.ledgra_leave_records
  where company_id = new.company_id and employee_id = new.employee_id and id <> new.id
    and start_date <= new.end_date and end_date >= new.start_date
    -- Two halves of one day may each be a leave.
    and not (start_date = end_date and new.start_date = new.end_date and days + new.days <= 1)
  order by start_date limit 1;
  if v.id is not null then
    raise exception '% from % to % is recorded already.',
      coalesce((select name from public.ledgra_leave_types where id = v.leave_type_id), 'Leave'), v.start_date, v.end_date using errcode = '23514';
  end if;
  return new;
end $$;

-- The account to which payroll pays someone, so that nobody types it twice; null where it knows none. It shows
-- to whoever sees pay, and to the person themselves. Payroll knows people by their address, so theirs must be
-- proven: anyone can sign up with a colleague's where no mail is sent.
create or replace function public.ledgra_payroll_account(p_company_id uuid, p_user_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v_found jsonb[];
begin
  perform app.require_finance(p_company_id, null);
  if not p_company_id = any (app.my_finance_companies('payroll.view'))
    and not (p_user_id = auth.uid() and app.has_proven_address() and p_company_id = any (app.my_finance_companies('expenses.edit')))
  then
    return null;
  end if;
  select array_agg(jsonb_build_object('account_holder', e.name, 'iban', nullif(trim(e.bank_iban), ''),
    'account_number', nullif(trim(e.bank_account_number), ''), 'routing_number', nullif(trim(e.bank_routing_number), '')))
  into v_found
  from public.ledgra_employees e
  left join public.crewden_employees h on h.id = e.crewden_id
  -- Whose account HR knows is nobody else's, whoever has their former address by now.
  join auth.users u on u.id = p_user_id and coalesce(u.id = h.account_id, lower(trim(coalesce(h.email, e.email))) = lower(u.email))
  where e.company_id = p_company_id and coalesce(nullif(trim(e.bank_iban), ''), nullif(trim(e.bank_account_number), '')) is not null;
  -- Of two people with one address, nobody can tell whose it is.
  return case when cardinality(v_found) = 1 then v_found[1] end;
end $$;
select app.offer('public.ledgra_payroll_account(uuid,uuid)', 'authenticated');

-- People of HR as payroll reads them. What they earn, how they stand and a last day that lies ahead are for those who see pay.
create or replace function app.hr_people(p_people uuid[], p_sees_pay boolean, p_today date) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object(
    'id', h.id, 'first_name', h.first_name, 'last_name', h.last_name, 'email', h.email, 'job_title', h.job_title,
    'department', d.name, 'employment_type', h.employment_type, 'employment_status',
    case when p_sees_pay or h.employment_status = any ('{terminated,resigned}') then h.employment_status else 'active' end,
    'earlier', (select coalesce(jsonb_agg(jsonb_build_object('first_day', first_day, 'last_day', last_day) order by last_day), '[]')
      from public.crewden_employments where employee_id = h.id),
    'hire_date', h.hire_date, 'termination_date', case when p_sees_pay or h.termination_date < p_today then h.termination_date end, 'salary', case when p_sees_pay then h.salary end, 'salary_currency', case when p_sees_pay then h.salary_currency end,
    'notes', case when p_sees_pay then h.notes end, 'created_at', h.created_at, 'updated_at', h.updated_at
  ) || coalesce(f.facts, '{}') order by h.id), '[]')
  from public.crewden_employees h
  left join public.crewden_departments d on d.id = h.department_id and d.workspace_id = h.workspace_id
  left join app.pay_facts(p_people) f on f.employee_id = h.id and p_sees_pay
  where h.id = any (p_people)
$$;

-- The people of the workspace's HR, a thousand after the other. Who sees pay does so in all of its companies: any editor can
-- set up one of their own.
create or replace function public.ledgra_hr_people(p_company_id uuid, p_after uuid default null) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return app.hr_people(
    array(select h.id from public.ledgra_companies c join public.crewden_employees h on h.workspace_id = c.workspace_id
      where c.id = p_company_id and (p_after is null or h.id > p_after) order by h.id limit 1000),
    app.workspace_of_company(p_company_id) = any (app.my_pay_workspaces('payroll.view')),
    app.people_day(app.workspace_of_company(p_company_id)));
end $$;
select app.offer('public.ledgra_hr_people(uuid,uuid)', 'authenticated');

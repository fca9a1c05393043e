-- What HR changes its mind about, and what people can't grant themselves.

-- How many payslips of a new pay run are still to come.
alter table public.ledgra_pay_runs add column lines_missing int not null default 0 check (lines_missing >= 0);

-- ---------------------------------------------------------------- triggers

drop trigger follow_transfer on public.crewden_transfers;
create trigger follow_transfer after insert or delete or update of employee_id, effective_date, salary_after on public.crewden_transfers
  for each row execute function app.follow_transfer();
drop trigger follow_separation on public.crewden_separations;
create trigger follow_separation after insert or delete or update of employee_id, last_working_date, separation_type on public.crewden_separations
  for each row execute function app.follow_separation();

-- Somebody else says that a skill is real.
drop trigger complete on public.crewden_skills;
create trigger complete before insert or update on public.crewden_skills for each row
  execute function app.complete_people_record('{"decided": {"verified_at": null}}', 'own', 'employee_id');
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.take_pay_run(uuid,text);

drop function crewden_daily(uuid);

drop function app.write_pay_lines(ledgra_pay_runs,jsonb);

create or replace function app.people_day(p_workspace_id uuid) returns date language sql stable security definer set search_path = '' as $$
  select (now() at time zone coalesce((select timezone from public.workspaces where id = p_workspace_id), 'UTC'))::date
$$;

create or replace function app.plan_people_day(p_workspace_id uuid) returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('crewden-daily', jsonb_build_object('workspace_id', id, 'day', day),
    day::timestamp at time zone timezone, format('%s %s', id, day))
  from (select id, timezone, app.people_day(id) + 1 as day from public.workspaces where id = p_workspace_id) w
$$;

create or replace function public.crewden_daily(p_workspace_id uuid, p_since date default null) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.people_day(p_workspace_id);
  v_since constant date := least(p_since, v_today);
  v record;
  t public.crewden_transfers;
begin
  for t in select * from public.crewden_transfers where workspace_id = p_workspace_id and applied_at is null and effective_date <= v_today and employee_id is not null
  loop perform app.apply_transfer(t); end loop;
  update public.crewden_employees e set salary = app.salary_on(e.id, v_today)
  where workspace_id = p_workspace_id and id in (select employee_id from public.crewden_salaries where workspace_id = p_workspace_id and from_day > v_since - 40)
    and salary is distinct from app.salary_on(e.id, v_today);
  update public.crewden_employees set employment_status = leaves_as
  where workspace_id = p_workspace_id and leaves_as is not null and termination_date < v_today and employment_status <> leaves_as;
  update public.crewden_compliance set status = case when expiry_date < v_today then 'expired' else 'expiring_soon' end
  where workspace_id = p_workspace_id and status = any ('{valid,expiring_soon}') and expiry_date <= v_today + reminder_days
    and status <> case when expiry_date < v_today then 'expired' else 'expiring_soon' end;
  update public.crewden_employee_licenses set status = 'expired' where workspace_id = p_workspace_id and status = 'active' and expiry_date < v_today;

  for v in
    select p.*, e.first_name || ' ' || e.last_name as name, case when p.day < v_today then 'ended' else 'ends' end as verb from app.people_papers(p_workspace_id) p join public.crewden_employees e on e.id = p.employee_id
    where exists (select from unnest('{30,7,1}'::int[]) ahead where p.day - ahead between v_since and v_today) and e.employment_status <> all ('{terminated,resigned}')
  loop
    perform app.tell_person(p_workspace_id, array[app.account_of(v.employee_id)], format('%s %s on %s', v.what, v.verb, to_char(v.day, 'FMDD FMMonth')), 'Yours', v.place);
    perform app.tell_person(p_workspace_id, array_remove(app.hr_of(p_workspace_id), app.account_of(v.employee_id)),
      format('%s of %s %s on %s', v.what, v.name, v.verb, to_char(v.day, 'FMDD FMMonth')), null, v.place);
  end loop;
  perform app.plan_people_day(p_workspace_id);
end $$;

select app.offer('public.crewden_daily(uuid,date)', 'service_role');

create or replace function app.tell_equity_of_people() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_gone constant text[] := array['terminated', 'resigned'];
  v_leaves constant boolean := new.employment_status = any (v_gone) or new.leaves_as is not null;
  v_left constant boolean := tg_op = 'UPDATE' and (old.employment_status = any (v_gone) or old.leaves_as is not null);
  v_last_day constant date := case when v_leaves then coalesce(new.termination_date, app.people_day(new.workspace_id)) end;
  v_holder public.sharewick_shareholders;
  v_company uuid;
begin
  if v_leaves and tg_op = 'UPDATE' and new.sharewick_shareholder_id is not null then
    -- What ended with an earlier time here stays ended.
    update public.sharewick_option_grants set termination_date = v_last_day
    where shareholder_id = new.sharewick_shareholder_id and archived_at is null
      and (termination_date is null or v_left and termination_date = old.termination_date) and termination_date is distinct from v_last_day;
  end if;
  if v_leaves and v_left then
    update public.sharewick_crewden_sync_events set payload = payload || jsonb_build_object('termination_date', v_last_day)
    where employee_id = new.id and status = 'pending' and event_type = 'termination_pte';
    return new;
  elsif tg_op = 'INSERT' and (v_leaves or new.hire_date < current_date - 90) then
    -- Whoever has been here for years is no news.
    return new;
  elsif tg_op = 'UPDATE' and not v_leaves and not v_left then
    return new;
  elsif v_left then
    -- They stay after all, or are back.
    update public.sharewick_crewden_sync_events set status = 'dismissed', resolved_at = now()
    where employee_id = new.id and status = 'pending' and event_type = 'termination_pte';
    if old.employment_status <> all (v_gone) then
      update public.sharewick_option_grants set termination_date = null
      where shareholder_id = new.sharewick_shareholder_id and archived_at is null and termination_date = old.termination_date;
      return new;
    end if;
  end if;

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
      'termination_date', v_last_day,
      'employment_status', new.employment_status,
      'shareholder_name', v_holder.name
    )
  );
  return new;
end $$;

create or replace function app.let_go(p_employee_id uuid, p_last_day date, p_status text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if p_last_day < (select hire_date from public.crewden_employees where id = p_employee_id) then
    raise exception 'The last day comes after the first one.' using errcode = '23514';
  end if;
  update public.crewden_employees set termination_date = p_last_day, leaves_as = p_status,
    employment_status = case when p_last_day < app.people_day(workspace_id) then p_status
      when employment_status = any ('{terminated,resigned}') then 'active' else employment_status end
  where id = p_employee_id;
end $$;

create or replace function public.crewden_leave(p_employee_id uuid, p_last_day date, p_status text default 'resigned') returns void
language plpgsql security definer set search_path = '' as $$
declare e constant public.crewden_employees := app.require_hr(p_employee_id);
begin
  if p_last_day is null then
    raise exception 'Say which day is their last one.' using errcode = '23514';
  elsif p_status <> all ('{resigned,terminated}') then
    raise exception 'Somebody resigns or is terminated.' using errcode = '22023';
  end if;
  perform app.let_go(e.id, p_last_day, p_status);
end $$;

select app.offer('public.crewden_leave(uuid,date,text)', 'authenticated');

create or replace function app.follow_separation() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' or tg_op = 'UPDATE' and (new.last_working_date is null or new.employee_id is distinct from old.employee_id) then
    update public.crewden_employees set termination_date = null, leaves_as = null
    where id = old.employee_id and termination_date = old.last_working_date and employment_status <> all ('{terminated,resigned}');
  end if;
  if tg_op = 'DELETE' then return null; end if;
  if new.last_working_date is not null and new.employee_id is not null
    and (tg_op = 'INSERT' or (new.last_working_date, new.employee_id, new.separation_type)
      is distinct from (old.last_working_date, old.employee_id, old.separation_type)) then
    perform app.let_go(new.employee_id, new.last_working_date,
      case when new.separation_type = any ('{resignation,retirement,mutual}') then 'resigned' else 'terminated' end);
  end if;
  return null;
end $$;

create or replace function public.crewden_hire(p_workspace_id uuid, p_person jsonb, p_applicant_id uuid default null, p_salary numeric default null) returns uuid
language plpgsql set search_path = '' as $$
declare
  v_first_day constant date := coalesce((p_person ->> 'hire_date')::date, app.people_day(p_workspace_id));
  v_id uuid;
begin
  perform app.require_keys(p_person, '{first_name,last_name,email,phone,job_title,department_id,manager_id,employment_type,employment_status,hire_date}');
  select id into v_id from public.crewden_employees where workspace_id = p_workspace_id and employment_status = any ('{terminated,resigned}')
    and lower(trim(email)) = nullif(lower(trim(p_person ->> 'email')), '') limit 1;
  if v_id is not null then
    perform public.crewden_return(v_id, v_first_day);
    update public.crewden_employees e set first_name = p.first_name, last_name = p.last_name, phone = coalesce(p.phone, e.phone),
      job_title = coalesce(p.job_title, e.job_title), department_id = coalesce(p.department_id, e.department_id),
      manager_id = coalesce(p.manager_id, e.manager_id), employment_type = coalesce(p.employment_type, e.employment_type)
    from jsonb_populate_record(null::public.crewden_employees, p_person) p where e.id = v_id;
  else
    insert into public.crewden_employees (workspace_id, first_name, last_name, email, phone, job_title, department_id, manager_id,
      employment_type, employment_status, hire_date)
    select p_workspace_id, first_name, last_name, nullif(trim(email), ''), phone, job_title, department_id, manager_id,
      coalesce(employment_type, 'full_time'), coalesce(employment_status, 'active'), hire_date
    from jsonb_populate_record(null::public.crewden_employees, p_person) returning id into v_id;
  end if;
  if p_applicant_id is not null then
    update public.crewden_applicants set stage = 'hired', employee_id = v_id where id = p_applicant_id and workspace_id = p_workspace_id and employee_id is null;
    if not found then raise exception 'This applicant was hired already, or is gone.' using errcode = 'PT409'; end if;
  end if;
  if p_salary is not null then perform public.crewden_set_salary(v_id, p_salary, v_first_day); end if;
  return v_id;
end $$;

select app.offer('public.crewden_hire(uuid,jsonb,uuid,numeric)', 'authenticated');

create or replace function public.crewden_person(p_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  e public.crewden_employees;
  v_is_own constant boolean := p_id = any (app.my_people());
  v_hidden text[] := '{}';
begin
  select * into e from public.crewden_employees where id = p_id;
  if not v_is_own and coalesce(e.workspace_id <> all (app.my_hr_workspaces()), true) then return null; end if;
  if e.workspace_id <> all (app.my_hr_workspaces()) or p_id = any (app.my_judged_people()) then
    v_hidden := '{notes,account_id,leaves_as}';
    if e.termination_date >= app.people_day(e.workspace_id) then v_hidden := v_hidden || '{termination_date}'; end if;
  end if;
  if not v_is_own and e.workspace_id <> all (app.my_pay_workspaces('payroll.view')) then v_hidden := v_hidden || '{salary}'; end if;
  return to_jsonb(e) - v_hidden;
end $$;

select app.offer('public.crewden_person(uuid)', 'authenticated');

create or replace function app.refuse_double_booking() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_new constant jsonb := to_jsonb(new);
  v_place constant text := app.name_key(coalesce(v_new ->> 'room_name', v_new ->> 'amenity_name', v_new ->> 'space_name', v_new ->> 'desk_name'));
  v_day constant date := coalesce(v_new ->> 'booking_date', v_new ->> 'reservation_date')::date;
  v_from constant timestamp := case when tg_table_name = 'crewden_room_bookings' then (v_new ->> 'start_time')::timestamp else v_day + coalesce((v_new ->> 'start_time')::time, '0:00') end;
  v_until constant timestamp := case when tg_table_name = 'crewden_room_bookings' then (v_new ->> 'end_time')::timestamp else v_day + coalesce((v_new ->> 'end_time')::time, '24:00') end;
  v_taken text;
begin
  if coalesce(v_place, '') = '' or v_from is null or v_new ->> 'status' = any ('{cancelled,no_show}') then return new; end if;
  if v_until <= v_from then raise exception 'This ends before it begins.' using errcode = '23514'; end if;
  perform pg_advisory_xact_lock(hashtextextended(new.workspace_id || v_place, 0));
  select title into v_taken from (
    select id, app.name_key(room_name) as place, start_time as from_time, end_time as until_time, booking_title as title from public.crewden_room_bookings where workspace_id = new.workspace_id
    union all
    select id, app.name_key(amenity_name), booking_date + start_time, booking_date + end_time, coalesce(purpose, amenity_name) from public.crewden_amenity_bookings
    where workspace_id = new.workspace_id and status <> all ('{cancelled,no_show}')
    union all
    select id, app.name_key(space_name), reservation_date + coalesce(start_time, '0:00'), reservation_date + coalesce(end_time, '24:00'), reservation_title
    from public.crewden_workspace_reservations where workspace_id = new.workspace_id
    union all
    select id, app.name_key(desk_name), booking_date + time '0:00', booking_date + time '24:00', booking_title
    from public.crewden_desk_hoteling where workspace_id = new.workspace_id
  ) b where b.place = v_place and b.id <> new.id and b.from_time < v_until and b.until_time > v_from limit 1;
  if v_taken is not null then
    raise exception 'This is taken at that time already: %.', v_taken using errcode = '23505';
  end if;
  return new;
end $$;

create or replace function public.crewden_me(p_workspace_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'person_ids', (select coalesce(jsonb_agg(id order by employment_status = any ('{terminated,resigned}'), created_at desc), '[]')
      from public.crewden_employees where id = any ((select app.my_people())::uuid[]) and workspace_id = p_workspace_id),
    'judged', to_jsonb(app.my_judged_people()),
    'is_hr', p_workspace_id = any (app.my_hr_workspaces()),
    'handles_cases', p_workspace_id = any (app.my_case_workspaces()),
    'sees_pay', p_workspace_id = any (app.my_pay_workspaces('payroll.view')),
    'edits_pay', p_workspace_id = any (app.my_pay_workspaces('payroll.edit')),
    'currency', app.people_currency(p_workspace_id),
    'has_finance', exists (select from public.ledgra_companies where workspace_id = p_workspace_id),
    -- Where finance itself is closed to somebody, no button leads there.
    'runs_payroll', exists (select from public.ledgra_companies where workspace_id = p_workspace_id and id = any (app.my_finance_companies('payroll.edit'))),
    'claims_expenses', exists (select from public.ledgra_companies where workspace_id = p_workspace_id and id = any (app.my_finance_companies('expenses.edit'))))
  where p_workspace_id = any ((select app.my_workspaces())::uuid[])
$$;

select app.offer('public.crewden_me(uuid)', 'authenticated');

create or replace function app.note_salary(e public.crewden_employees, p_salary numeric, p_from date, p_reason text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.crewden_salaries (workspace_id, employee_id, from_day, salary, reason) values (e.workspace_id, e.id, p_from, p_salary, p_reason)
  on conflict (employee_id, from_day) do update set salary = excluded.salary, reason = excluded.reason, created_by = auth.uid();
  perform app.show_salary(e.id);
end $$;

create or replace function app.show_salary(p_employee_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.crewden_employees set salary = app.salary_on(id, app.people_day(workspace_id))
  where id = p_employee_id and salary is distinct from app.salary_on(id, app.people_day(workspace_id))
$$;

create or replace function public.crewden_drop_salary(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v public.crewden_salaries;
begin
  delete from public.crewden_salaries where id = p_id and from_day > app.people_day(workspace_id) and workspace_id = any (app.my_pay_workspaces('payroll.edit'))
    and employee_id <> all (app.my_judged_people()) returning * into v;
  if v.id is null then raise exception 'Only a salary that lies ahead can be taken back.' using errcode = '42501'; end if;
end $$;

select app.offer('public.crewden_drop_salary(uuid)', 'authenticated');

create or replace function app.keep_salary() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_today constant date := app.people_day(new.workspace_id);
begin
  if new.salary is not null and new.salary is distinct from app.salary_on(new.id, v_today) then
    insert into public.crewden_salaries (workspace_id, employee_id, from_day, salary)
    values (new.workspace_id, new.id, case tg_op when 'INSERT' then coalesce(new.hire_date, v_today) else v_today end, new.salary)
    on conflict (employee_id, from_day) do update set salary = excluded.salary;
  end if;
  return null;
end $$;

create or replace function app.follow_transfer() returns trigger language plpgsql security definer set search_path = '' as $$
declare e public.crewden_employees;
begin
  if tg_op = 'UPDATE' or tg_op = 'DELETE' and old.applied_at is null then
    delete from public.crewden_salaries
    where employee_id = old.employee_id and from_day = old.effective_date and salary = old.salary_after and reason = 'Transfer';
    perform app.show_salary(old.employee_id);
  end if;
  if tg_op = 'DELETE' then return null; end if;
  select * into e from public.crewden_employees where id = new.employee_id;
  if e.id is null then return null; end if;
  if new.salary_after > 0 then perform app.note_salary(e, new.salary_after, new.effective_date, 'Transfer'); end if;
  if new.effective_date <= app.people_day(new.workspace_id) and new.applied_at is null then perform app.apply_transfer(new); end if;
  return null;
end $$;

create or replace function app.keep_on_payroll() returns trigger language plpgsql set search_path = '' as $$
begin
  if (app.is_on_payroll(old.id) or old.salary is not null) and not old.workspace_id = any (app.my_pay_workspaces('payroll.edit')) then
    raise exception '% is on the payroll. Whoever looks after pay can delete this record.', old.first_name using errcode = '42501';
  end if;
  return old;
end $$;

create or replace function app.take_pay_run(p_id uuid, p_capability text, p_awaits boolean default false) returns public.ledgra_pay_runs
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_pay_runs;
begin
  select * into v from public.ledgra_pay_runs where id = p_id;
  perform app.require_finance(v.company_id, p_capability);
  perform app.lock_pay(v.company_id);
  select * into v from public.ledgra_pay_runs where id = p_id for update;
  if v.id is null then raise exception 'This pay run no longer exists.' using errcode = 'PT404'; end if;
  if (v.lines_missing > 0) <> p_awaits then
    raise exception '%', format(case when p_awaits then 'Pay run %s has all its payslips.'
      else 'Not all payslips of pay run %s were saved. Delete it and create it again.' end, v.run_number) using errcode = 'PT409';
  end if;
  return v;
end $$;

create or replace function app.write_pay_lines(r public.ledgra_pay_runs, p_lines jsonb, p_after int default 0) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_line record;
  v_own constant text[] := '{id,company_id,pay_run_id,position}';
  v_columns constant text := (
    select string_agg(quote_ident(attname), ', ' order by attnum) from pg_attribute
    where attrelid = 'public.ledgra_pay_run_lines'::regclass and attnum > 0 and not attisdropped
      and attname <> all (v_own) and p_lines -> 0 ? attname::text);
begin
  if v_columns is null then return; end if;
  begin
    -- Lines that don't all say the same of their people are written as each of them says.
    if exists (select from jsonb_array_elements(p_lines) line where line - v_own - string_to_array(v_columns, ', ') <> '{}') then
      raise integrity_constraint_violation;
    end if;
    -- New rows always: an id could be that of another company's line.
    execute format('insert into public.ledgra_pay_run_lines (company_id, pay_run_id, position, %1$s)
      select $1, $2, $4 + ordinality, %1$s from rows from (jsonb_populate_recordset(null::public.ledgra_pay_run_lines, $3)) with ordinality', v_columns)
    using r.company_id, r.id, p_lines, p_after;
  exception when integrity_constraint_violation then
    for v_line in select line, n from jsonb_array_elements(p_lines) with ordinality l (line, n) loop
      perform app.write_pay_line(r, v_line.line - 'id', p_after + v_line.n::int);
    end loop;
  end;
end $$;

create or replace function public.ledgra_save_pay_run(p_company_id uuid, p_run jsonb, p_lines jsonb default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_pay_runs;
begin
  perform app.require_finance(p_company_id, 'payroll.edit');
  perform app.require_keys(p_run, '{id,seen,country,currency,exchange_rate,pay_frequency,pay_period_start,pay_period_end,payment_date,lines_missing}');
  if jsonb_array_length(p_lines) + coalesce((p_run ->> 'lines_missing')::int, 0) > 5000 then
    raise exception 'A pay run has at most 5,000 people.' using errcode = '22023';
  elsif p_run ->> 'country' <> all ('{US,IN,UK,AE,SA}') then
    raise exception 'Pay can''t be worked out for this country, so nobody there would be taxed.' using errcode = '22023';
  end if;
  if p_run ->> 'id' is not null then
    v := app.take_pay_run((p_run ->> 'id')::uuid, 'payroll.edit');
    if v.updated_at <> (p_run ->> 'seen')::timestamptz then
      raise exception 'Someone has changed this pay run since you opened it. Look at it again.' using errcode = 'PT409';
    elsif v.company_id <> p_company_id or v.status <> 'draft' then
      raise exception 'Pay run % is % and stays as it is.', v.run_number, v.status using errcode = 'PT409';
    end if;
    perform app.write_row('ledgra_pay_runs', p_run - '{seen,lines_missing}'::text[]);
  else
    perform app.lock_pay(p_company_id);
    v.id := app.write_row('ledgra_pay_runs', jsonb_strip_nulls(p_run - 'seen')
      || jsonb_build_object('company_id', p_company_id, 'run_number', app.next_number(p_company_id, 'pay_run', 'PAY')));
  end if;
  select * into v from public.ledgra_pay_runs where id = v.id;
  if p_lines is not null then
    delete from public.ledgra_pay_run_lines where pay_run_id = v.id;
    perform app.write_pay_lines(v, p_lines);
  end if;
  if v.lines_missing = 0 then perform app.refuse_double_pay(v); end if;
  return to_jsonb(app.sum_pay_run(v.id));
end $$;

select app.offer('public.ledgra_save_pay_run(uuid,jsonb,jsonb)', 'authenticated');

create or replace function public.ledgra_add_pay_run_lines(p_id uuid, p_lines jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_pay_runs := app.take_pay_run(p_id, 'payroll.edit', true);
begin
  if jsonb_array_length(p_lines) not between 1 and v.lines_missing then
    raise exception 'Pay run % awaits % payslips.', v.run_number, v.lines_missing using errcode = '22023';
  end if;
  perform app.write_pay_lines(v, p_lines, v.employee_count);
  update public.ledgra_pay_runs set lines_missing = lines_missing - jsonb_array_length(p_lines) where id = v.id returning * into v;
  if v.lines_missing = 0 then perform app.refuse_double_pay(v); end if;
  return to_jsonb(app.sum_pay_run(v.id));
end $$;

select app.offer('public.ledgra_add_pay_run_lines(uuid,jsonb)', 'authenticated');

create or replace function public.sharewick_person_equity(p_company_id uuid, p_email text, p_shareholder_id uuid default null)
returns jsonb language sql stable security definer set search_path = '' as $$
  with named as (
    select app.name_key(name) as name_key from public.sharewick_shareholders
    where company_id = p_company_id and archived_at is null
      and (id = p_shareholder_id or lower(trim(email)) = p_email)
  ), own_names as (
    -- A round that closes asks for no address, so a second class may stand under the name alone. It is the
    -- same person, as the cap table counts them, unless somebody else of that name has an address.
    select name_key from named n where not exists (
      select from public.sharewick_shareholders o
      where o.company_id = p_company_id and o.archived_at is null and app.name_key(o.name) = n.name_key
        and lower(trim(o.email)) <> p_email and o.id is distinct from p_shareholder_id and trim(o.email) <> '')
  ), holders as (
    select * from public.sharewick_shareholders
    where company_id = p_company_id and archived_at is null
      and (id = p_shareholder_id or lower(trim(email)) = p_email
        or (coalesce(trim(email), '') = '' and app.name_key(name) in (select name_key from own_names)))
  ), grants as (
    select * from public.sharewick_option_grants
    where company_id = p_company_id and archived_at is null
      and (lower(trim(recipient_email)) = p_email or shareholder_id in (select id from holders))
  )
  select jsonb_build_object(
    'company', c.name,
    'workspace_id', c.workspace_id,
    'currency', (select settings ->> 'currency' from public.sharewick_settings where company_id = c.id),
    'region', (select coalesce(settings ->> 'region', settings ->> 'regionCode')
      from public.sharewick_settings where company_id = c.id),
    'logo_url', (select logo_url from public.sharewick_investor_portals where company_id = c.id),
    'brand_color', (select brand_color from public.sharewick_investor_portals where company_id = c.id),
    'holders', (select coalesce(jsonb_agg(jsonb_build_object(
        'id', h.id, 'name', h.name, 'shares', h.shares, 'class', k.name, 'terms', case when k.id is not null then
          jsonb_build_object('class_type', k.class_type, 'price_per_share', k.price_per_share,
            'original_issue_price', k.original_issue_price, 'conversion_price', k.conversion_price) end)
        order by h.shares desc), '[]')
      from holders h left join public.sharewick_share_classes k on k.id = h.share_class_id),
    'round_price', (select price_per_share from public.sharewick_funding_rounds
      where company_id = c.id and status = 'closed' and price_per_share > 0 and archived_at is null
      order by round_date desc nulls last, created_at desc limit 1),
    -- A last day that is still to come is for HR to tell.
    'grants', (select coalesce(jsonb_agg(to_jsonb(g) || case when g.termination_date >= current_date then '{"termination_date": null}'::jsonb else '{}' end
      order by g.grant_date desc, g.id), '[]') from grants g),
    -- The links of offers that wait for an answer: whoever reads this has proved the address already.
    'offers', (select coalesce(jsonb_agg(jsonb_build_object(
        'grant_id', l.grant_id, 'token', l.token)), '[]')
      from public.sharewick_grant_links l join grants g on g.id = l.grant_id
      where g.status = 'offered' and lower(trim(g.recipient_email)) = p_email
        and l.is_active and coalesce(l.expires_at > now(), true)),
    'requests', (select coalesce(jsonb_agg(jsonb_build_object('grant_id', r.grant_id, 'shares', r.shares,
        'status', r.status, 'requested_at', r.requested_at, 'reason', r.decision_reason) order by r.requested_at desc), '[]')
      from public.sharewick_exercise_requests r where r.grant_id in (select id from grants)),
    'transactions', (select coalesce(jsonb_agg(to_jsonb(t) order by t.created_at desc, t.id), '[]')
      from public.sharewick_transactions t where company_id = c.id and (
        shareholder_id in (select id from holders) or from_shareholder_id in (select id from holders)
        or to_shareholder_id in (select id from holders))),
    'valuations', (select coalesce(jsonb_agg(to_jsonb(v) order by v.valuation_date desc, v.created_at desc), '[]')
      from public.sharewick_valuations v where company_id = c.id and valuation_date <= current_date),
    'documents', (select coalesce(jsonb_agg(to_jsonb(d) order by d.created_at desc, d.id), '[]')
      from public.sharewick_documents d where company_id = c.id and status = 'executed'
        and (shareholder_id in (select id from holders) or grant_id in (select id from grants)))
  )
  from public.sharewick_companies c where c.id = p_company_id
$$;

select app.offer('public.sharewick_person_equity(uuid,text,uuid)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

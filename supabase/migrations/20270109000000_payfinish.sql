-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function crewden_process_pay_run(uuid,numeric,uuid);

create or replace function public.crewden_process_pay_run(p_id uuid, p_net_total numeric, p_bank_account_id uuid, p_exchange_rate numeric default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_pay_runs;
begin
  if not exists (select from public.ledgra_pay_runs where id = p_id and company_id = any (app.my_paying_companies())) then
    raise exception 'Your role doesn''t allow you to pay people.' using errcode = '42501';
  end if;
  v := app.take_pay_run(p_id, null);
  if v.status = 'draft' then
    perform app.move_pay_run(p_id, 'approved', jsonb_strip_nulls(jsonb_build_object('net_total', p_net_total, 'exchange_rate', p_exchange_rate)));
  end if;
  perform app.move_pay_run(p_id, 'paid', jsonb_build_object('net_total', p_net_total, 'bank_account_id', p_bank_account_id));
end $$;

select app.offer('public.crewden_process_pay_run(uuid,numeric,uuid,numeric)', 'authenticated');

create or replace function app.hr_people(p_people uuid[], p_sees_pay boolean, p_today date) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object(
    'id', h.id, 'first_name', h.first_name, 'last_name', h.last_name, 'email', h.email, 'job_title', h.job_title,
    'department', d.name, 'employment_type', h.employment_type, 'employment_status',
    case when p_sees_pay or h.employment_status = any ('{terminated,resigned}') then h.employment_status else 'active' end,
    'hire_date', h.hire_date, 'termination_date', case when p_sees_pay or h.termination_date < p_today then h.termination_date end, 'salary', case when p_sees_pay then h.salary end,
    'notes', case when p_sees_pay then h.notes end, 'created_at', h.created_at, 'updated_at', h.updated_at
  ) || coalesce(f.facts, '{}') order by h.id), '[]')
  from public.crewden_employees h
  left join public.crewden_departments d on d.id = h.department_id and d.workspace_id = h.workspace_id
  left join app.pay_facts(p_people) f on f.employee_id = h.id and p_sees_pay
  where h.id = any (p_people)
$$;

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

create or replace function app.sum_pay_run(p_id uuid) returns public.ledgra_pay_runs
language sql security definer set search_path = '' as $$
  update public.ledgra_pay_runs r set employee_count = s.count, gross_total = s.gross, net_total = s.net,
    withheld_total = s.gross + s.untaxed - s.net, employer_total = s.employer,
    written_by = case when auth.uid() is null or auth.uid() = any (r.written_by) then r.written_by else r.written_by || auth.uid() end
  from (
    select count(*) as count, coalesce(sum(gross_pay), 0) as gross, coalesce(sum(untaxed_pay), 0) as untaxed, coalesce(sum(net_pay), 0) as net,
      coalesce(sum(pf_employer + esi_employer + gosi_employer), 0) as employer
    from public.ledgra_pay_run_lines where pay_run_id = p_id
  ) s where r.id = p_id returning r.*
$$;

create or replace function public.ledgra_change_pay_run_lines(p_id uuid, p_seen timestamptz, p_lines jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_pay_runs := app.take_pay_run(p_id, case when auth.uid() is not null then 'payroll.edit' end);
  v_columns constant text := (
    select string_agg(quote_ident(attname), ', ' order by attnum) from pg_attribute
    where attrelid = 'public.ledgra_pay_run_lines'::regclass and attnum > 0 and not attisdropped
      and attname <> all ('{id,company_id,pay_run_id,position,employee_id}'));
begin
  if v.status <> 'draft' then
    raise exception 'Pay run % is % and stays as it is.', v.run_number, v.status using errcode = 'PT409';
  elsif v.updated_at <> p_seen then
    raise exception 'Someone has changed this pay run since you opened it. Look at it again.' using errcode = 'PT409';
  elsif jsonb_array_length(p_lines) > 1000 then
    raise exception 'At most 1,000 payslips at once.' using errcode = '22023';
  end if;
  execute format('update public.ledgra_pay_run_lines l set (%1$s) = (select %1$s from jsonb_populate_record(l, line))
    from jsonb_array_elements($1) line where l.id = (line ->> ''id'')::uuid and l.pay_run_id = $2', v_columns) using p_lines, p_id;
  return to_jsonb(app.sum_pay_run(p_id));
exception when check_violation then
  raise exception 'The figures of a payslip don''t add up.' using errcode = '23514';
end $$;

select app.offer('public.ledgra_change_pay_run_lines(uuid,timestamptz,jsonb)', 'authenticated');

create or replace function app.earlier_pays(p_company_id uuid, p_country text, p_from date, p_to date, p_before date, p_people text[] default null)
returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_object_agg(employee_id, to_jsonb(s) - 'employee_id'), '{}') from (
    select l.employee_id, sum(l.gross_pay) as gross_pay, sum(l.federal_tax) as federal_tax,
      sum(1.0 / case r.pay_frequency when 'weekly' then 52 when 'biweekly' then 26 when 'semimonthly' then 24 else 12 end) as share_of_year
    from public.ledgra_pay_runs r join public.ledgra_pay_run_lines l on l.pay_run_id = r.id
    where r.company_id = p_company_id and r.country = p_country and r.payment_date between p_from and p_to and r.pay_period_start < p_before
      and (p_people is null or l.employee_id = any (p_people))
    group by l.employee_id
  ) s
$$;

create or replace function public.ledgra_earlier_pays(p_company_id uuid, p_country text, p_from date, p_to date, p_before date) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return app.earlier_pays(p_company_id, p_country, p_from, p_to, p_before);
end $$;

select app.offer('public.ledgra_earlier_pays(uuid,text,date,date,date)', 'authenticated');

create or replace function public.ledgra_pay_run_basis(p_id uuid, p_year_start date, p_year_end date, p_after uuid default null) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  r public.ledgra_pay_runs;
  v_lines jsonb;
  v_ids text[];
  v_people uuid[];
  v_details uuid[];
begin
  select * into r from public.ledgra_pay_runs where id = p_id;
  select coalesce(jsonb_agg(to_jsonb(l) order by l.id), '[]'), coalesce(array_agg(l.employee_id), '{}') into v_lines, v_ids
  from (select * from public.ledgra_pay_run_lines where pay_run_id = p_id and (p_after is null or id > p_after) order by id limit 1000) l;
  with known as materialized (select * from app.people_of_hr(r.company_id)), people as (
    select id as person from unnest(v_ids) id where id like 'hr-%' union select person from known where employee_id = any (v_ids))
  select array(select app.as_id(substr(person, 4)) from people),
    array(select k.employee_id::uuid from known k join people using (person) union select app.as_id(id) from unnest(v_ids) id where id not like 'hr-%')
  into v_people, v_details;
  v_ids := v_ids || array(select id::text from unnest(v_details) id) || array(select 'hr-' || id from unnest(v_people) id);
  return jsonb_build_object(
    'lines', v_lines,
    -- The currency of the books, where these have no rate for the pay run yet.
    'rate_needed', (select base_currency from public.ledgra_companies where id = r.company_id and base_currency <> r.currency
      and coalesce(r.exchange_rate, app.exchange_rate(r.company_id, r.currency, r.payment_date)) is null),
    'hr', app.hr_people(array(select id from public.crewden_employees where id = any (v_people) and workspace_id = app.workspace_of_company(r.company_id)), true, null),
    'own', (select coalesce(jsonb_agg(to_jsonb(e)), '[]') from public.ledgra_employees e where company_id = r.company_id and id = any (v_details)),
    'leave', (select coalesce(jsonb_agg(to_jsonb(l)), '[]') from public.ledgra_leave_records l where company_id = r.company_id and employee_id = any (v_ids)),
    'earlier', app.earlier_pays(r.company_id, r.country, p_year_start, p_year_end, r.pay_period_start, v_ids));
end $$;

select app.offer('public.ledgra_pay_run_basis(uuid,date,date,uuid)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

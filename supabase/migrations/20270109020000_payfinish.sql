-- The day on which the money went out, which may be another than the one that was planned.
alter table public.ledgra_pay_runs add paid_on date;
update public.ledgra_pay_runs r set paid_on = coalesce((select date from public.ledgra_journal_entries where id = r.payment_entry_id), r.payment_date)
where status = 'paid';
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function crewden_process_pay_run(uuid,numeric,uuid);

create or replace function public.crewden_directory(p_workspace_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_is_hr constant boolean := p_workspace_id = any (app.my_hr_workspaces());
  v_is_here constant boolean := p_workspace_id = any (app.my_workplaces());
  v_taxed jsonb := '{}';
begin
  -- Whoever reads what people earn learns whose money it is.
  if p_workspace_id = any (app.my_pay_workspaces('payroll.view')) then
    select coalesce(jsonb_object_agg(crewden_id, jsonb_build_object('pay_country', country) order by created_at desc, id desc), '{}') into v_taxed
    from public.ledgra_employees where crewden_id is not null and country is not null
      and company_id in (select id from public.ledgra_companies where workspace_id = p_workspace_id);
  end if;
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', id, 'first_name', first_name, 'last_name', last_name, 'email', email, 'phone', phone,
      'job_title', job_title, 'department_id', department_id, 'manager_id', manager_id, 'avatar_url', avatar_url, 'employment_type', employment_type)
      || case when v_is_hr then jsonb_build_object('employment_status', employment_status, 'hire_date', hire_date,
        'termination_date', termination_date, 'leaves_as', leaves_as) else '{}' end || coalesce(v_taxed -> id::text, '{}') order by first_name, last_name, id), '[]')
    from public.crewden_employees where workspace_id = p_workspace_id
      and case when v_is_here then v_is_hr or employment_status <> all ('{terminated,resigned}') else id = any ((select app.my_paper_people())::uuid[]) end);
end $$;

select app.offer('public.crewden_directory(uuid)', 'authenticated');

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

create or replace function app.others_may_approve(p_company_id uuid, p_capability text, variadic p_but uuid[] default '{}') returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.ledgra_companies c
    join public.workspace_members w on w.workspace_id = c.workspace_id and w.user_id <> auth.uid()
    left join public.ledgra_members m on m.company_id = c.id and m.user_id = w.user_id
    left join public.ledgra_roles r on r.id = m.role_id
    where c.id = p_company_id and w.user_id <> all (p_but)
      and (app.role_rank(w.role) >= 3 or app.finance_role_allows(m.role, r.permissions, p_capability)
        or p_capability = 'payroll.approve' and app.role_rank(w.role) > 0 and exists (
          select from public.crewden_roles h where h.workspace_id = w.workspace_id and h.user_id = w.user_id and h.sees_pay)))
$$;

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

create or replace function public.ledgra_pay_sums(p_company_id uuid, p_country text, p_from date, p_to date) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return (
    select coalesce(jsonb_agg(to_jsonb(s) order by s.employee_name, s.employee_id), '[]') from (
      select k.id as employee_id, (array_agg(l.employee_name order by r.paid_on desc))[1] as employee_name, count(*) as payslips,
        min(r.currency) as currency, sum(l.gross_pay) as gross_pay, sum(l.federal_tax) as federal_tax, sum(l.state_tax) as state_tax,
        sum(l.social_security) as social_security, sum(l.medicare) as medicare, sum(l.pf_employee) as pf_employee,
        sum(l.pf_employer) as pf_employer, sum(l.esi_employee) as esi_employee, sum(l.esi_employer) as esi_employer,
        sum(l.professional_tax) as professional_tax, sum(l.gosi_employee) as gosi_employee, sum(l.gosi_employer) as gosi_employer,
        sum(l.other_deductions) as other_deductions, sum(l.untaxed_pay) as untaxed_pay, sum(l.benefits) as benefits, sum(l.net_pay) as net_pay
      from public.ledgra_pay_runs r join public.ledgra_pay_run_lines l on l.pay_run_id = r.id
      -- Whom HR took over during the year has one form for all of it.
      left join app.people_of_hr(p_company_id) h on h.employee_id = l.employee_id
      cross join lateral (select coalesce(h.person, l.employee_id) as id) k
      where r.company_id = p_company_id and r.country = p_country and r.status = 'paid' and r.paid_on between p_from and p_to
      group by k.id
    ) s);
end $$;

select app.offer('public.ledgra_pay_sums(uuid,text,date,date)', 'authenticated');

create or replace function app.earlier_pays(p_company_id uuid, p_country text, p_from date, p_to date, p_before date, p_people text[] default null)
returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_object_agg(employee_id, to_jsonb(s) - 'employee_id'), '{}') from (
    select l.employee_id, sum(l.gross_pay) as gross_pay, sum(l.federal_tax) as federal_tax,
      sum(1.0 / case r.pay_frequency when 'weekly' then 52 when 'biweekly' then 26 when 'semimonthly' then 24 else 12 end) as share_of_year
    from public.ledgra_pay_runs r join public.ledgra_pay_run_lines l on l.pay_run_id = r.id
    where r.company_id = p_company_id and r.country = p_country and coalesce(r.paid_on, r.payment_date) between p_from and p_to and r.pay_period_start < p_before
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

create or replace function app.move_pay_run(p_id uuid, p_status text, p_details jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_pay_runs := app.take_pay_run(p_id, null);
  v_is_back constant boolean := v.status = 'paid' or p_status = 'draft';
  v_base constant text := (select base_currency from public.ledgra_companies where id = v.company_id);
  v_negative text;
  -- The company may have chosen another account for net pay since it was approved.
  v_owed_in constant uuid := (select account_id from public.ledgra_journal_lines
    where journal_entry_id = v.journal_entry_id and description = 'Net pay' limit 1);
  v_entry jsonb := jsonb_build_object('reference', v.run_number, 'source_type', 'pay_run', 'source_id', v.id, 'currency', v.currency);
begin
  perform app.require_keys(p_details, '{from,net_total,bank_account_id,date,exchange_rate,reason}');
  if v.status = p_status then
    raise exception 'Pay run % is % already.', v.run_number, v.status using errcode = 'PT409';
  elsif p_details ->> 'from' <> v.status or (p_details ->> 'net_total')::numeric <> v.net_total then
    raise exception 'Someone has changed this pay run since you opened it. Look at it again.' using errcode = 'PT409';
  end if;

  if v_is_back then
    if v.status = 'paid' then
      -- Whoever takes a payment back must be able to make one.
      perform app.require_finance(v.company_id, 'payroll.post');
      update public.ledgra_pay_runs set status = p_status, payment_entry_id = null, bank_account_id = null, paid_on = null, paid_at = null, paid_by = null
      where id = p_id;
      if v.payment_entry_id is not null then perform app.reverse_entry(v.payment_entry_id, null, p_details ->> 'reason'); end if;
    else
      update public.ledgra_pay_runs set status = p_status, journal_entry_id = null, approved_at = null, approved_by = null where id = p_id;
      if v.journal_entry_id is not null then perform app.reverse_entry(v.journal_entry_id, null, p_details ->> 'reason'); end if;
    end if;

  elsif p_status = 'approved' then
    perform app.refuse_own(v.company_id, 'payroll.approve', 'pay_run', p_id, variadic v.written_by);
    if v.employee_count = 0 then raise exception 'Nobody is in this pay run.' using errcode = '23514'; end if;
    select employee_name into v_negative from public.ledgra_pay_run_lines where pay_run_id = p_id and net_pay < 0 order by position limit 1;
    if v_negative is not null then
      raise exception 'More is taken off the pay of % than there is.', v_negative using errcode = '23514';
    end if;
    perform app.refuse_double_pay(v);
    if v.currency <> v_base then
      v.exchange_rate := coalesce((p_details ->> 'exchange_rate')::numeric, v.exchange_rate, app.exchange_rate(v.company_id, v.currency, v.payment_date));
    end if;
    update public.ledgra_pay_runs set status = p_status, approved_at = now(), approved_by = auth.uid(), exchange_rate = v.exchange_rate,
      journal_entry_id = app.post_parts(v.company_id, v_entry || jsonb_build_object(
          'date', least(v.pay_period_end, v.payment_date), 'description', 'Pay run ' || v.run_number,
          'source_step', 'approved', 'exchange_rate', v.exchange_rate),
        app.part('pay_run_approved', 'wages', v.gross_total, '{"description": "Wages"}')
        || app.part('pay_run_approved', 'untaxed', v.net_total + v.withheld_total - v.gross_total, '{"description": "Reimbursements and untaxed pay"}')
        || app.part('pay_run_approved', 'employer', v.employer_total, '{"description": "Employer''s contributions"}')
        || app.part('pay_run_approved', 'net', v.net_total, '{"description": "Net pay"}')
        || app.part('pay_run_approved', 'taxes', v.withheld_total + v.employer_total, '{"description": "Taxes and contributions"}'))
    where id = p_id;

  elsif p_status = 'paid' then
    if v.status <> 'approved' then
      raise exception 'A pay run is approved before it is paid.' using errcode = 'PT409';
    elsif coalesce(p_details ->> 'bank_account_id', '') = '' then
      raise exception 'Select the bank account to pay from' using errcode = '23514';
    end if;
    update public.ledgra_pay_runs set status = p_status, paid_on = coalesce((p_details ->> 'date')::date, v.payment_date), paid_at = now(), paid_by = auth.uid(),
      bank_account_id = (p_details ->> 'bank_account_id')::uuid,
      payment_entry_id = app.post_parts(v.company_id, v_entry || jsonb_build_object(
          'date', coalesce((p_details ->> 'date')::date, v.payment_date), 'description', 'Pay run ' || v.run_number || ' paid',
          'source_step', 'paid', 'exchange_rate', case when v.currency <> v_base then coalesce((p_details ->> 'exchange_rate')::numeric,
            app.exchange_rate(v.company_id, v.currency, coalesce((p_details ->> 'date')::date, v.payment_date)), v.exchange_rate) end),
        app.part('pay_run_paid', 'net', v.net_total, jsonb_build_object('description', 'Net pay', 'account_id', v_owed_in,
          'base', case when v.currency <> v_base then app.booked_part(v.company_id, v.exchange_rate, 0, v.net_total) end))
        || app.part('pay_run_paid', 'money', v.net_total, jsonb_build_object('account_id', app.money_account(v.company_id, p_details))))
    where id = p_id;
    perform app.tell_finance(v.company_id, 'payroll.run', jsonb_build_object('text', format('Pay run %s is paid.', v.run_number)));
  end if;
  return (select to_jsonb(r) from public.ledgra_pay_runs r where id = p_id);
end $$;
set check_function_bodies = on;
-- End of the functions.

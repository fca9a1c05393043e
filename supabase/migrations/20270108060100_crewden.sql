-- What people get back or on top without taxes, beside what they earn.
alter table public.ledgra_pay_run_lines
  add column untaxed_pay numeric not null default 0 check (untaxed_pay >= 0),
  drop constraint adds_up,
  add constraint adds_up check (net_pay = gross_pay + untaxed_pay - federal_tax - state_tax - social_security - medicare - pf_employee
    - esi_employee - professional_tax - gosi_employee - other_deductions);
-- It says now whether there is more to do.
drop function public.crewden_daily(uuid, date);
insert into app.postings values ('pay_run_approved', 'untaxed', 'debit', 'wages');

create or replace view public.crewden_payslips with (security_invoker = true) as
select l.id, l.pay_run_id as payroll_run_id, app.as_id(replace(l.employee_id, 'hr-', '')) as employee_id, l.employee_name, l.department, l.base_salary,
  l.bonus + l.overtime_pay + l.untaxed_pay as allowances, l.unpaid_pay + l.other_deductions as deductions,
  l.gross_pay + l.untaxed_pay - l.other_deductions - l.net_pay as tax, l.net_pay, case r.status when 'paid' then 'paid' else 'pending' end as status
from public.ledgra_pay_run_lines l join public.ledgra_pay_runs r on r.id = l.pay_run_id;
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.pay_facts(uuid);

drop function ledgra_hr_people(uuid);

create or replace function public.crewden_daily(p_workspace_id uuid, p_since date default null) returns boolean language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.people_day(p_workspace_id);
  v_since constant date := least(p_since, v_today);
  v record;
  v_raised int;
  t public.crewden_transfers;
begin
  for t in select * from public.crewden_transfers where workspace_id = p_workspace_id and applied_at is null and effective_date <= v_today and employee_id is not null
  loop perform app.apply_transfer(t); end loop;
  update public.crewden_employees set salary = app.salary_on(id, v_today) where id in (
    select e.id from public.crewden_employees e
    where workspace_id = p_workspace_id and id in (select employee_id from public.crewden_salaries where workspace_id = p_workspace_id and from_day > v_since - 40)
      and salary is distinct from app.salary_on(e.id, v_today) limit 1000);
  get diagnostics v_raised = row_count;
  if v_raised = 1000 then return true; end if;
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
  return false;
end $$;

select app.offer('public.crewden_daily(uuid,date)', 'service_role');

create or replace function app.my_paying_companies() returns uuid[] language sql stable security definer set search_path = '' as $$
  select app.my_hr_pay_companies() || array(
    select unnest(app.my_finance_companies('payroll.approve')) intersect select unnest(app.my_finance_companies('payroll.post')))
$$;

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
    'pays_in', to_jsonb(app.my_paying_companies()),
    'claims_expenses', exists (select from public.ledgra_companies where workspace_id = p_workspace_id and id = any (app.my_finance_companies('expenses.edit'))))
  where p_workspace_id = any ((select app.my_workspaces())::uuid[])
$$;

select app.offer('public.crewden_me(uuid)', 'authenticated');

create or replace function app.pay_facts(p_people uuid[]) returns table (employee_id uuid, facts jsonb)
language sql stable security definer set search_path = '' as $$
  with salaries as (
    select s.employee_id, jsonb_agg(jsonb_build_object('from', from_day, 'salary', salary) order by from_day) as list
    from public.crewden_salaries s where s.employee_id = any (p_people) group by 1
  ), unpaid as (
    select s.employee_id, jsonb_agg(jsonb_build_object('start_date', from_day, 'end_date', until_day)) as list
    from public.crewden_sabbaticals s cross join lateral (
      select coalesce(actual_start_date, planned_start_date) as from_day, coalesce(actual_end_date, planned_end_date, '2999-12-31') as until_day) d
    where s.employee_id = any (p_people) and pay_status = 'unpaid' and status = any ('{approved,active,completed}') and from_day <= until_day group by 1
  ), adjustments as (
    select a.employee_id, jsonb_agg(jsonb_build_object('id', id, 'amount', amount, 'currency', currency, 'kind', adjustment_type,
      'percentage', case when calculation_method = 'percentage' then percentage end,
      'is_untaxed', adjustment_type = 'reimbursement' or tax_treatment = 'non_taxable' or not is_taxable,
      'day', coalesce(effective_date, created_at::date), 'is_recurring', is_recurring) order by effective_date, id) as list
    from public.crewden_payroll_adjustments a
    where a.employee_id = any (p_people) and status = 'approved' and (is_recurring or not exists (
      select from public.ledgra_pay_run_lines l where l.adjustment_ids <> '{}' and l.adjustment_ids @> array[a.id])) group by 1
  )
  select id, jsonb_build_object('salaries', coalesce(s.list, '[]'), 'unpaid', coalesce(u.list, '[]'), 'adjustments', coalesce(a.list, '[]'))
  from unnest(p_people) id left join salaries s on s.employee_id = id left join unpaid u on u.employee_id = id
  left join adjustments a on a.employee_id = id
$$;

create or replace function public.crewden_process_pay_run(p_id uuid, p_net_total numeric, p_bank_account_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_pay_runs;
begin
  if not exists (select from public.ledgra_pay_runs where id = p_id and company_id = any (app.my_paying_companies())) then
    raise exception 'Your role doesn''t allow you to pay people.' using errcode = '42501';
  end if;
  v := app.take_pay_run(p_id, null);
  if v.status = 'draft' then
    perform app.move_pay_run(p_id, 'approved', jsonb_build_object('net_total', p_net_total));
  end if;
  perform app.move_pay_run(p_id, 'paid', jsonb_build_object('net_total', p_net_total, 'bank_account_id', p_bank_account_id));
end $$;

select app.offer('public.crewden_process_pay_run(uuid,numeric,uuid)', 'authenticated');

create or replace function public.crewden_paying_accounts(p_company_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', id, 'account_name', account_name, 'currency', currency) order by account_name, id), '[]')
  from public.ledgra_bank_accounts where company_id = p_company_id and is_active and company_id = any (app.my_paying_companies())
$$;

select app.offer('public.crewden_paying_accounts(uuid)', 'authenticated');

create or replace function public.ledgra_hr_people(p_company_id uuid, p_after uuid default null) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_sees_pay constant boolean := exists (
    select from public.ledgra_companies where id = p_company_id and workspace_id = any (app.my_pay_workspaces('payroll.view')));
  v_people constant uuid[] := array(
    select h.id from public.ledgra_companies c join public.crewden_employees h on h.workspace_id = c.workspace_id
    where c.id = p_company_id and (p_after is null or h.id > p_after) order by h.id limit 1000);
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return (
    select coalesce(jsonb_agg(jsonb_build_object(
      'id', h.id, 'first_name', h.first_name, 'last_name', h.last_name, 'email', h.email, 'job_title', h.job_title,
      'department', d.name, 'employment_type', h.employment_type, 'employment_status', h.employment_status,
      'hire_date', h.hire_date, 'termination_date', h.termination_date, 'salary', case when v_sees_pay then h.salary end,
      'notes', case when v_sees_pay then h.notes end, 'created_at', h.created_at, 'updated_at', h.updated_at
    ) || coalesce(f.facts, '{}') order by h.id), '[]')
    from public.crewden_employees h
    left join public.crewden_departments d on d.id = h.department_id and d.workspace_id = h.workspace_id
    left join app.pay_facts(v_people) f on f.employee_id = h.id and v_sees_pay
    where h.id = any (v_people));
end $$;

select app.offer('public.ledgra_hr_people(uuid,uuid)', 'authenticated');

create or replace function app.require_decider(p_company_id uuid, p_capability text, p_type text, p_id uuid, variadic p_by uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, p_capability);
  perform app.refuse_own(p_company_id, p_capability, p_type, p_id, variadic p_by);
end $$;

create or replace function app.refuse_own(p_company_id uuid, p_capability text, p_type text, p_id uuid, variadic p_by uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not coalesce(auth.uid() = any (p_by), false) then return; end if;
  if app.others_may_approve(p_company_id, p_capability, variadic array_remove(p_by, null)) then
    raise exception 'Nobody approves their own %. Someone else who may approve has to decide.',
      case p_type when 'expense' then 'expenses' when 'pay_run' then 'pay runs' else 'reimbursement runs' end using errcode = '42501';
  end if;
  perform app.log_finance(p_company_id, p_type, p_id::text, 'approved by the only approver',
    p_area => case p_type when 'pay_run' then 'payroll' else 'accounting' end);
end $$;

create or replace function app.refuse_double_pay(r public.ledgra_pay_runs) returns void
language plpgsql stable security definer set search_path = '' as $$
declare v record;
begin
  with known as materialized (select * from app.people_of_hr(r.company_id)), here as (
    select coalesce(k.person, l.employee_id) as person, min(l.employee_name) as name, count(*) as times, min(l.position) as position
    from public.ledgra_pay_run_lines l left join known k on k.employee_id = l.employee_id
    where l.pay_run_id = r.id group by 1
  )
  select h.name, h.times, o.person is not null as is_elsewhere, o.run_number into v
  from here h left join app.people_in_pay_runs(r.company_id, r.pay_period_start, r.pay_period_end, r.id) o using (person)
  where h.times > 1 or o.person is not null order by h.position limit 1;
  if v.is_elsewhere then
    raise exception '% is in % for this period already.', v.name,
      coalesce('pay run ' || v.run_number, 'a pay run of another company') using errcode = 'PT409';
  elsif v.times > 1 then
    raise exception '% is in this pay run twice.', v.name using errcode = 'PT409';
  end if;
  -- Nor does what was agreed once come twice, as from a window that doesn't know of the other pay run yet.
  select l.employee_name as name, case when other.company_id = r.company_id then other.run_number end as run_number into v
  from public.ledgra_pay_run_lines l cross join unnest(l.adjustment_ids) agreed
  join public.crewden_payroll_adjustments a on a.id = agreed and not a.is_recurring
  join public.ledgra_pay_run_lines o on o.adjustment_ids <> '{}' and o.adjustment_ids @> array[agreed] and o.pay_run_id <> r.id
  join public.ledgra_pay_runs other on other.id = o.pay_run_id
  where l.pay_run_id = r.id and l.adjustment_ids <> '{}' order by l.position limit 1;
  if found then
    raise exception 'What was agreed on top for % is in % already.', v.name,
      coalesce('pay run ' || v.run_number, 'a pay run of another company') using errcode = 'PT409';
  end if;
end $$;

create or replace function app.sum_pay_run(p_id uuid) returns public.ledgra_pay_runs
language sql security definer set search_path = '' as $$
  update public.ledgra_pay_runs r set employee_count = s.count, gross_total = s.gross, net_total = s.net,
    withheld_total = s.gross + s.untaxed - s.net, employer_total = s.employer,
    written_by = case when auth.uid() = any (r.written_by) then r.written_by else r.written_by || auth.uid() end
  from (
    select count(*) as count, coalesce(sum(gross_pay), 0) as gross, coalesce(sum(untaxed_pay), 0) as untaxed, coalesce(sum(net_pay), 0) as net,
      coalesce(sum(pf_employer + esi_employer + gosi_employer), 0) as employer
    from public.ledgra_pay_run_lines where pay_run_id = p_id
  ) s where r.id = p_id returning r.*
$$;

create or replace function app.take_pay_run(p_id uuid, p_capability text, p_awaits boolean default false) returns public.ledgra_pay_runs
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_pay_runs;
begin
  select * into v from public.ledgra_pay_runs where id = p_id;
  if p_capability is not null then perform app.require_finance(v.company_id, p_capability); end if;
  perform app.lock_pay(v.company_id);
  select * into v from public.ledgra_pay_runs where id = p_id for update;
  if v.id is null then raise exception 'This pay run no longer exists.' using errcode = 'PT404'; end if;
  if (v.lines_missing > 0) <> p_awaits then
    raise exception '%', format(case when p_awaits then 'Pay run %s has all its payslips.'
      else 'Not all payslips of pay run %s were saved. Delete it and create it again.' end, v.run_number) using errcode = 'PT409';
  end if;
  return v;
end $$;

create or replace function public.ledgra_change_pay_run_lines(p_id uuid, p_seen timestamptz, p_lines jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_pay_runs := app.take_pay_run(p_id, 'payroll.edit');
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

create or replace function public.ledgra_drop_pay_run_line(p_line_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_old public.ledgra_pay_run_lines;
  v public.ledgra_pay_runs;
begin
  select * into v_old from public.ledgra_pay_run_lines where id = p_line_id;
  v := app.take_pay_run(v_old.pay_run_id, 'payroll.edit');
  if v.status <> 'draft' then
    raise exception 'Pay run % is % and stays as it is.', v.run_number, v.status using errcode = 'PT409';
  end if;
  delete from public.ledgra_pay_run_lines where id = p_line_id;
  perform app.log_finance(v.company_id, 'pay_run_line', p_line_id::text, 'deleted',
    jsonb_build_object('pay_run', v.run_number, 'name', v_old.employee_name), 'payroll');
  return to_jsonb(app.sum_pay_run(v.id));
end $$;

select app.offer('public.ledgra_drop_pay_run_line(uuid)', 'authenticated');

create or replace function public.ledgra_pay_sums(p_company_id uuid, p_country text, p_from date, p_to date) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return (
    select coalesce(jsonb_agg(to_jsonb(s) order by s.employee_name, s.employee_id), '[]') from (
      select k.id as employee_id, (array_agg(l.employee_name order by r.payment_date desc))[1] as employee_name, count(*) as payslips,
        min(r.currency) as currency, sum(l.gross_pay) as gross_pay, sum(l.federal_tax) as federal_tax, sum(l.state_tax) as state_tax,
        sum(l.social_security) as social_security, sum(l.medicare) as medicare, sum(l.pf_employee) as pf_employee,
        sum(l.pf_employer) as pf_employer, sum(l.esi_employee) as esi_employee, sum(l.esi_employer) as esi_employer,
        sum(l.professional_tax) as professional_tax, sum(l.gosi_employee) as gosi_employee, sum(l.gosi_employer) as gosi_employer,
        sum(l.other_deductions) as other_deductions, sum(l.untaxed_pay) as untaxed_pay, sum(l.benefits) as benefits, sum(l.net_pay) as net_pay
      from public.ledgra_pay_runs r join public.ledgra_pay_run_lines l on l.pay_run_id = r.id
      -- Whom HR took over during the year has one form for all of it.
      left join app.people_of_hr(p_company_id) h on h.employee_id = l.employee_id
      cross join lateral (select coalesce(h.person, l.employee_id) as id) k
      where r.company_id = p_company_id and r.country = p_country and r.status = 'paid' and r.payment_date between p_from and p_to
      group by k.id
    ) s);
end $$;

select app.offer('public.ledgra_pay_sums(uuid,text,date,date)', 'authenticated');

create or replace function public.ledgra_move_pay_run(p_id uuid, p_status text, p_details jsonb default '{}') returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  perform app.take_pay_run(p_id, case p_status when 'paid' then 'payroll.post' else 'payroll.approve' end);
  return app.move_pay_run(p_id, p_status, p_details);
end $$;

select app.offer('public.ledgra_move_pay_run(uuid,text,jsonb)', 'authenticated');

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
  perform app.require_keys(p_details, '{net_total,bank_account_id,date,exchange_rate,reason}');
  if v.status = p_status then
    raise exception 'Pay run % is % already.', v.run_number, v.status using errcode = 'PT409';
  elsif (p_details ->> 'net_total')::numeric <> v.net_total then
    raise exception 'Someone has changed this pay run since you opened it. Look at it again.' using errcode = 'PT409';
  end if;

  if v_is_back then
    if v.status = 'paid' then
      -- Whoever takes a payment back must be able to make one.
      perform app.require_finance(v.company_id, 'payroll.post');
      update public.ledgra_pay_runs set status = p_status, payment_entry_id = null, bank_account_id = null, paid_at = null, paid_by = null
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
      v.exchange_rate := coalesce(v.exchange_rate, app.exchange_rate(v.company_id, v.currency, v.payment_date));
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
    update public.ledgra_pay_runs set status = p_status, paid_at = now(), paid_by = auth.uid(),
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

create or replace function public.ledgra_save_pay_run(p_company_id uuid, p_run jsonb, p_lines jsonb default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_pay_runs;
begin
  perform app.require_finance(p_company_id, 'payroll.edit');
  perform app.require_keys(p_run, '{id,country,currency,exchange_rate,pay_frequency,pay_period_start,pay_period_end,payment_date,lines_missing}');
  if jsonb_array_length(p_lines) + coalesce((p_run ->> 'lines_missing')::int, 0) > 5000 then
    raise exception 'A pay run has at most 5,000 people.' using errcode = '22023';
  elsif p_run ->> 'country' <> all ('{US,IN,UK,AE,SA}') then
    raise exception 'Pay can''t be worked out for this country, so nobody there would be taxed.' using errcode = '22023';
  end if;
  if p_run ->> 'id' is not null then
    v := app.take_pay_run((p_run ->> 'id')::uuid, 'payroll.edit');
    if v.company_id <> p_company_id or v.status <> 'draft' then
      raise exception 'Pay run % is % and stays as it is.', v.run_number, v.status using errcode = 'PT409';
    end if;
    perform app.write_row('ledgra_pay_runs', p_run - 'lines_missing');
  else
    perform app.lock_pay(p_company_id);
    v.id := app.write_row('ledgra_pay_runs', jsonb_strip_nulls(p_run)
      || jsonb_build_object('company_id', p_company_id, 'run_number', app.next_number(p_company_id, 'pay_run', 'PAY')));
  end if;
  select * into v from public.ledgra_pay_runs where id = v.id;
  if p_run ->> 'id' is null then perform app.write_pay_lines(v, p_lines); end if;
  if v.lines_missing = 0 then perform app.refuse_double_pay(v); end if;
  return to_jsonb(app.sum_pay_run(v.id));
end $$;

select app.offer('public.ledgra_save_pay_run(uuid,jsonb,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

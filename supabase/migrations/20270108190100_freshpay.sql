-- A second record with another account is refused as well, so each is looked for by its address.
create index on public.ledgra_employees (company_id, lower(trim(email)));
-- Payslips are looked for by their person. To look for each agreement among all payslips took ten seconds for a thousand people.
create index on public.ledgra_pay_run_lines (employee_id);
create index on public.ledgra_pay_run_lines (employee_id) where adjustment_ids <> '{}';
drop index public.ledgra_pay_run_lines_adjustment_ids_idx;
-- What somebody typed on top of pay stays when a draft is worked out again. Drafts from before don't say yet that it was typed.
update public.ledgra_pay_run_lines l set set_by_hand = set_by_hand || array_remove(array[
  case when bonus > 0 then 'bonus' end, case when untaxed_pay > 0 then 'untaxed_pay' end, case when other_deductions > 0 then 'other_deductions' end], null)
from public.ledgra_pay_runs r where r.id = l.pay_run_id and r.status = 'draft' and l.adjustment_ids = '{}' and bonus + untaxed_pay + other_deductions > 0;
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
  -- What somebody earns says little without the country whose money it is.
  return to_jsonb(e) - v_hidden || case when 'salary' = any (v_hidden) then '{}' else jsonb_build_object('pay_country', (
    select country from public.ledgra_employees where crewden_id = p_id and country is not null order by created_at, id limit 1)) end;
end $$;

select app.offer('public.crewden_person(uuid)', 'authenticated');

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
    'company_country', (select address ->> 'country' from public.ledgra_companies where workspace_id = p_workspace_id order by created_at, id limit 1),
    'has_finance', exists (select from public.ledgra_companies where workspace_id = p_workspace_id),
    -- Where finance itself is closed to somebody, no button leads there.
    'runs_payroll', exists (select from public.ledgra_companies where workspace_id = p_workspace_id and id = any (app.my_finance_companies('payroll.edit'))),
    'pays_in', to_jsonb(app.my_paying_companies()),
    'claims_expenses', exists (select from public.ledgra_companies where workspace_id = p_workspace_id and id = any (app.my_finance_companies('expenses.edit'))))
  where p_workspace_id = any ((select app.my_workplaces())::uuid[])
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

create or replace function app.pay_account(e public.ledgra_employees) returns text language sql immutable set search_path = '' as $$
  select case when trim(concat(e.bank_iban, e.bank_account_number)) <> '' then concat_ws('|', e.bank_iban, e.bank_account_number, e.bank_routing_number) end
$$;

create or replace function app.person_of_details(e public.ledgra_employees) returns uuid language sql stable security definer set search_path = '' as $$
  select coalesce(e.crewden_id, (
    select h.id from public.ledgra_companies c
    join public.crewden_employees h on h.workspace_id = c.workspace_id and lower(trim(h.email)) = lower(trim(e.email))
    where c.id = e.company_id and trim(e.email) <> '' limit 1))
$$;

create or replace function public.ledgra_hr_people(p_company_id uuid, p_after uuid default null) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_sees_pay constant boolean := exists (
    select from public.ledgra_companies where id = p_company_id and workspace_id = any (app.my_pay_workspaces('payroll.view')));
  v_today constant date := app.people_day(app.workspace_of_company(p_company_id));
  v_people constant uuid[] := array(
    select h.id from public.ledgra_companies c join public.crewden_employees h on h.workspace_id = c.workspace_id
    where c.id = p_company_id and (p_after is null or h.id > p_after) order by h.id limit 1000);
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return (
    select coalesce(jsonb_agg(jsonb_build_object(
      'id', h.id, 'first_name', h.first_name, 'last_name', h.last_name, 'email', h.email, 'job_title', h.job_title,
      'department', d.name, 'employment_type', h.employment_type, 'employment_status',
      case when v_sees_pay or h.employment_status = any ('{terminated,resigned}') then h.employment_status else 'active' end,
      'hire_date', h.hire_date, 'termination_date', case when v_sees_pay or h.termination_date < v_today then h.termination_date end, 'salary', case when v_sees_pay then h.salary end,
      'notes', case when v_sees_pay then h.notes end, 'created_at', h.created_at, 'updated_at', h.updated_at
    ) || coalesce(f.facts, '{}') order by h.id), '[]')
    from public.crewden_employees h
    left join public.crewden_departments d on d.id = h.department_id and d.workspace_id = h.workspace_id
    left join app.pay_facts(v_people) f on f.employee_id = h.id and v_sees_pay
    where h.id = any (v_people));
end $$;

select app.offer('public.ledgra_hr_people(uuid,uuid)', 'authenticated');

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
  -- What was agreed on top is paid to those with whom it was, and no more once it was withdrawn.
  select l.employee_name as name into v from public.ledgra_pay_run_lines l cross join unnest(l.adjustment_ids) agreed
  left join public.crewden_payroll_adjustments a on a.id = agreed and a.workspace_id = app.workspace_of_company(r.company_id)
    and l.employee_id = 'hr-' || a.employee_id and (a.status = 'approved' or a.is_recurring and a.status = 'ended')
  where l.pay_run_id = r.id and l.adjustment_ids <> '{}' and a.id is null order by l.position limit 1;
  if found then
    raise exception 'What was agreed on top for % no longer holds. Work the pay run out again.', v.name using errcode = 'PT409';
  end if;
  -- Nor does what was agreed once come twice, as from a window that doesn't know of the other pay run yet.
  select l.employee_name as name, case when other.company_id = r.company_id then other.run_number end as run_number into v
  from public.ledgra_pay_run_lines l
  join public.ledgra_pay_run_lines o on o.employee_id = l.employee_id and o.adjustment_ids <> '{}' and o.pay_run_id <> r.id and o.adjustment_ids && l.adjustment_ids
  join public.ledgra_pay_runs other on other.id = o.pay_run_id
  join public.crewden_payroll_adjustments a on a.id = any (l.adjustment_ids) and a.id = any (o.adjustment_ids) and not a.is_recurring
  where l.pay_run_id = r.id and l.adjustment_ids <> '{}' order by l.position limit 1;
  if found then
    raise exception 'What was agreed on top for % is in % already.', v.name,
      coalesce('pay run ' || v.run_number, 'a pay run of another company') using errcode = 'PT409';
  end if;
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
  if app.workspace_of_company(r.company_id) <> all (app.my_pay_workspaces('payroll.edit')) and exists (
    select from jsonb_array_elements(p_lines) line cross join lower(trim(line ->> 'employee_id')) id
    left join app.people_of_hr(r.company_id) k on k.employee_id = id where coalesce(k.person, id) like 'hr-%') then
    raise exception 'People of HR are paid by those who see what they earn.' using errcode = '42501';
  end if;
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
set check_function_bodies = on;
-- End of the functions.

drop trigger guard_pay_account on public.ledgra_employees;
create trigger guard_pay_account before insert or update or delete on public.ledgra_employees
  for each row when (current_user = 'authenticated') execute function app.guard_pay_account();
create trigger keep_paid before update or delete on public.crewden_payroll_adjustments
  for each row when (current_user = 'authenticated' and not old.is_recurring) execute function app.keep_paid_adjustment();

create or replace function app.keep_pay_run() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if not app.has_finance_company(old.company_id) then return old; end if;
  if old.status <> 'draft' then
    raise exception 'Only drafts can be deleted. Take the pay run back first.' using errcode = 'PT409';
  elsif exists (select from public.ledgra_payslips where pay_run_id = old.id and sent_at is not null) then
    raise exception 'People have their payslips of this pay run already, so it stays.' using errcode = 'PT409';
  end if;
  return old;
end $$;

-- Everyone who is in another pay run for some of these days, with its number where it is this company's.
create or replace function app.people_in_pay_runs(p_company_id uuid, p_start date, p_end date, p_except uuid)
returns table (person text, run_number text) language sql stable security definer set search_path = '' as $$
  with known as materialized (select * from app.people_of_hr(p_company_id))
  select p.person, min(r.run_number) filter (where r.company_id = p_company_id)
  from public.ledgra_companies c join public.ledgra_companies sister on sister.workspace_id = c.workspace_id
  join public.ledgra_pay_runs r on r.company_id = sister.id
  join public.ledgra_pay_run_lines l on l.pay_run_id = r.id
  left join known k on k.employee_id = l.employee_id
  cross join lateral (select coalesce(k.person, l.employee_id) as person) p
  where c.id = p_company_id and r.id is distinct from p_except
    and r.pay_period_start <= p_end and r.pay_period_end >= p_start
    and (r.company_id = p_company_id or p.person like 'hr-%')
  group by 1
$$;

create or replace function public.ledgra_people_in_pay_runs(p_company_id uuid, p_start date, p_end date, p_except uuid default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return (select coalesce(jsonb_object_agg(person, coalesce(run_number, '')), '{}')
    from app.people_in_pay_runs(p_company_id, p_start, p_end, p_except));
end $$;
select app.offer('public.ledgra_people_in_pay_runs(uuid,date,date,uuid)', 'authenticated');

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

-- Sums up a draft that the caller has written, and notes that they did: they don't approve it. What the server works out, nobody wrote.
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

-- The payslips of thousands of people come in several calls, so that none of them holds the others up. Until the last one
-- has come, nothing else is done with their pay run. Without a capability, the caller's right was asked for before.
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

create or replace function app.write_pay_line(r public.ledgra_pay_runs, p_line jsonb, p_position int) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.write_row('ledgra_pay_run_lines', p_line
    || jsonb_build_object('company_id', r.company_id, 'pay_run_id', r.id, 'position', p_position));
exception
  when unique_violation then
    raise exception '% is in this pay run twice.', p_line ->> 'employee_name' using errcode = 'PT409';
  when check_violation then
    raise exception 'The figures of % don''t add up.', p_line ->> 'employee_name' using errcode = '23514';
end $$;

-- All of them in one statement, so that thousands hold nobody up. Only where one is refused, they go one by one to say whose.
-- Any editor can set up a company: people of HR would find its payslips among theirs, and no other company could pay them.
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
  -- What was agreed with people of another workspace would count as paid there, and their claims would go to this company.
  if exists (
    select from jsonb_array_elements(p_lines) line
    join public.crewden_employees h on h.id = app.as_id(substr(lower(trim(line ->> 'employee_id')), 4))
    where h.workspace_id <> app.workspace_of_company(r.company_id))
  then
    raise exception 'Some of these people work elsewhere.' using errcode = '42501';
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

-- One line of a draft. Columns that aren't given stay as they are.
create or replace function public.ledgra_save_pay_run_line(p_line jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_old public.ledgra_pay_run_lines;
  v public.ledgra_pay_runs;
begin
  select * into v_old from public.ledgra_pay_run_lines where id = (p_line ->> 'id')::uuid;
  v := app.take_pay_run(v_old.pay_run_id, 'payroll.edit');
  if v.status <> 'draft' then
    raise exception 'Pay run % is % and stays as it is.', v.run_number, v.status using errcode = 'PT409';
  end if;
  perform app.write_pay_line(v, p_line - '{employee_id,employee_name}'::text[], v_old.position);
  perform app.log_finance(v.company_id, 'pay_run_line', v_old.id::text, 'updated',
    jsonb_build_object('pay_run', v.run_number, 'name', v_old.employee_name), 'payroll');
  return to_jsonb(app.sum_pay_run(v.id));
end $$;
select app.offer('public.ledgra_save_pay_run_line(jsonb)', 'authenticated');

-- Brings payslips of a draft up to date, each by its id; columns that aren't given stay as they are. Thousands of them come in
-- several calls. Each leaves a whole draft behind, and whoever hasn't seen the last one changes nothing. Without a user it is the
-- server that asks, for those who pay in HR.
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

-- Leaves somebody out of a draft.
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

-- What everyone got, paid and was contributed to in the pay runs paid between two days.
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

-- What everyone was paid between two days for periods that began before a third, and for which part of a year.
-- Drafts count: their people are paid before the later ones.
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

-- A thousand payslips of a draft and what they follow from today, for the server, which works them out for those who pay in HR:
-- they don't read what payroll keeps of people. The tax year is given, since each country has its own.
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

-- One person under two spellings of their id would be paid twice.
create or replace function app.spell_employee_id() returns trigger language plpgsql set search_path = '' as $$
begin
  new.employee_id := lower(trim(new.employee_id));
  return new;
end $$;

-- Takes a pay run to its next status with all that it posts, or back by one. p_details: from, the status in which
-- the caller saw it, since approving a draft and taking a payment back lead to the same; net_total, what they saw that
-- they approve or pay; exchange_rate, where it differs from the company's; to pay, bank_account_id, and date where it
-- isn't the run's; to take back, reason, and date where it isn't the entry's. A payment settles the account in which the pay is owed.
create or replace function public.ledgra_move_pay_run(p_id uuid, p_status text, p_details jsonb default '{}') returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  perform app.take_pay_run(p_id, case p_status when 'paid' then 'payroll.post' else 'payroll.approve' end);
  return app.move_pay_run(p_id, p_status, p_details);
end $$;
select app.offer('public.ledgra_move_pay_run(uuid,text,jsonb)', 'authenticated');

-- What changed after a pay run was approved is settled with a later one. Once it is a draft again, it has that by itself.
create or replace function app.take_corrections_back(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_corrections constant uuid[] := array(
    select a.id from public.crewden_payroll_adjustments a join public.ledgra_pay_run_lines l on l.id = a.corrects_line_id where l.pay_run_id = p_id);
  v_run text;
begin
  select r.run_number into v_run from public.ledgra_pay_run_lines l join public.ledgra_pay_runs r on r.id = l.pay_run_id
  where l.adjustment_ids && v_corrections and r.status <> 'draft' order by r.created_at desc limit 1;
  if v_run is not null then
    raise exception 'Pay run % settles what has changed since. Take that back first.', v_run using errcode = 'PT409';
  end if;
  delete from public.crewden_payroll_adjustments where id = any (v_corrections);
end $$;

-- The same for whoever may, as their caller has made sure.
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
      if v.payment_entry_id is not null then perform app.take_entry_back(v.payment_entry_id, p_details ->> 'reason', (p_details ->> 'date')::date); end if;
    else
      perform app.take_corrections_back(p_id);
      update public.ledgra_pay_runs set status = p_status, journal_entry_id = null, approved_at = null, approved_by = null where id = p_id;
      if v.journal_entry_id is not null then perform app.take_entry_back(v.journal_entry_id, p_details ->> 'reason', (p_details ->> 'date')::date); end if;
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

-- Saves a draft. A new one comes with its first lines, and may say how many are still to come.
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

-- The next payslips of a new pay run.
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

create or replace function app.pay_run_of(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select 'pay run ' || run_number from public.ledgra_pay_runs where p_entry_id in (journal_entry_id, payment_entry_id) limit 1
$$;

-- Someone may have been paid under an id of the company's own before HR knew them.
create or replace function app.people_of_hr(p_company_id uuid) returns table (employee_id text, person text)
language sql stable security definer set search_path = '' as $$
  select e.id::text, 'hr-' || h.id
  from public.ledgra_companies c join public.ledgra_companies sister on sister.workspace_id = c.workspace_id
  join public.ledgra_employees e on e.company_id = sister.id
  join public.crewden_employees h on h.id = e.crewden_id and h.workspace_id = c.workspace_id
  where c.id = p_company_id
  union
  select e.id::text, 'hr-' || (min(h.id::text))
  from public.ledgra_companies c join public.ledgra_companies sister on sister.workspace_id = c.workspace_id
  join public.ledgra_employees e on e.company_id = sister.id and e.crewden_id is null
  join public.crewden_employees h on h.workspace_id = c.workspace_id and lower(trim(h.email)) = lower(trim(e.email))
  where c.id = p_company_id and trim(e.email) <> ''
  group by e.id
$$;

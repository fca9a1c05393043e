-- What somebody paid for, in the words of whoever hands it in.
alter table public.ledgra_expenses add column claim_category text;
grant select (claim_category) on public.ledgra_expenses to authenticated;

-- Who has confirmed that they read a notice or a policy.
create table public.crewden_acknowledgments (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  record_id uuid not null,
  employee_id uuid not null,
  created_at timestamptz not null default now(),
  unique (record_id, employee_id),
  foreign key (employee_id, workspace_id) references public.crewden_employees (id, workspace_id) on delete cascade
);
create index on public.crewden_acknowledgments (employee_id);
alter table public.crewden_policies add column acknowledgment_count int not null default 0;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.save_expense(uuid,jsonb,boolean);

create or replace function app.tell_given() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_new constant jsonb := to_jsonb(new);
  v_was constant text := case when tg_op = 'UPDATE' then to_jsonb(old) ->> 'status' end;
begin
  if new.status = tg_argv[0] and v_was is distinct from new.status then
    perform app.tell_person(new.workspace_id, array_remove(array[app.account_of(new.employee_id)], auth.uid()), tg_argv[1], v_new ->> tg_argv[2], tg_argv[3]);
  end if;
  if tg_op = 'INSERT' and v_new ->> 'reviewer_id' is not null and new.status <> tg_argv[0] then
    perform app.tell_person(new.workspace_id, array_remove(array[app.account_of((v_new ->> 'reviewer_id')::uuid)], auth.uid()), 'A review is yours to write',
      (select first_name || ' ' || last_name from public.crewden_employees where id = new.employee_id), tg_argv[3]);
  end if;
  return null;
end $$;

create or replace function public.crewden_person(p_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  e public.crewden_employees;
  v_is_own constant boolean := p_id = any (app.my_people());
  v_hidden text[] := '{}';
  v_more jsonb;
begin
  select * into e from public.crewden_employees where id = p_id;
  if not v_is_own and coalesce(e.workspace_id <> all (app.my_hr_workspaces()), true) then return null; end if;
  v_more := jsonb_build_object('earlier', (
    select coalesce(jsonb_agg(jsonb_build_object('id', id, 'first_day', first_day, 'last_day', last_day) order by last_day desc), '[]')
    from public.crewden_employments where employee_id = p_id));
  if e.workspace_id <> all (app.my_hr_workspaces()) or p_id = any (app.my_judged_people()) then
    v_hidden := '{notes,account_id,leaves_as,keeps_access,successor_id,handed_over}';
    if e.termination_date >= app.people_day(e.workspace_id) then v_hidden := v_hidden || '{termination_date}'; end if;
  else
    -- What their account opens.
    v_more := v_more || jsonb_build_object('is_invited', exists (
        select from public.workspace_invitations i
        where i.workspace_id = e.workspace_id and i.email = lower(trim(e.email)) and i.accepted_at is null and i.expires_at > now()),
      'place', (
      select role from public.workspace_members
      where workspace_id = e.workspace_id and user_id = coalesce(e.account_id, app.member_with(e.workspace_id, e.email))));
  end if;
  if not v_is_own and e.workspace_id <> all (app.my_pay_workspaces('payroll.view')) then
    v_hidden := v_hidden || '{salary,salary_currency}';
  else
    v_more := v_more || jsonb_build_object('pay_currency', app.pay_currency(p_id), 'pay_country', (
      select country from public.ledgra_employees where crewden_id = p_id and country is not null order by created_at, id limit 1));
  end if;
  return to_jsonb(e) - v_hidden || v_more;
end $$;

select app.offer('public.crewden_person(uuid)', 'authenticated');

create or replace function app.paying_company(e public.crewden_employees) returns uuid language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select l.company_id from public.ledgra_pay_run_lines l join public.ledgra_pay_runs r on r.id = l.pay_run_id
      where l.employee_id = 'hr-' || e.id order by r.pay_period_end desc, r.id limit 1),
    (select company_id from public.ledgra_employees where crewden_id = e.id order by created_at, id limit 1),
    (select id from public.ledgra_companies where workspace_id = e.workspace_id order by created_at, id limit 1))
$$;

create or replace function public.crewden_paying_company(p_employee_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select app.paying_company(e) from public.crewden_employees e
  where id = p_employee_id and (id = any (app.my_people()) or workspace_id = any (app.my_hr_workspaces()))
$$;

select app.offer('public.crewden_paying_company(uuid)', 'authenticated');

create or replace function public.crewden_claim_expense(p_employee_id uuid, p_claim jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  e public.crewden_employees;
  v_company uuid;
begin
  select * into e from public.crewden_employees where id = p_employee_id;
  if not coalesce(e.id = any (app.my_people()) or e.workspace_id = any (app.my_hr_workspaces()), false) then
    raise exception 'You hand in what you paid yourself. HR does it for others.' using errcode = '42501';
  elsif e.account_id is null then
    raise exception '% has no account yet. Invite them first, so that they can be paid back.', e.first_name using errcode = 'PT409';
  end if;
  v_company := app.paying_company(e);
  if v_company is null then raise exception 'Finance keeps no books here yet.' using errcode = 'PT409'; end if;
  perform app.require_keys(p_claim, '{new_id,date,amount,currency,description,notes,claim_category,receipt_url}');
  return (app.save_expense(v_company, p_claim || '{"payment_source": "personal_card"}', true, e.account_id)).id;
end $$;

select app.offer('public.crewden_claim_expense(uuid,jsonb)', 'authenticated');

create or replace function app.person_with(p_workspace_id uuid, p_account_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select id from public.crewden_employees where workspace_id = p_workspace_id and account_id = p_account_id
$$;

create or replace function public.crewden_correct_time(p_id uuid, p_last_day date, p_first_day date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.crewden_employments;
  e public.crewden_employees;
begin
  select * into v from public.crewden_employments where id = p_id;
  e := app.require_hr(v.employee_id);
  if p_last_day is null or p_last_day < p_first_day then
    raise exception 'The last day comes after the first one.' using errcode = '23514';
  elsif p_last_day >= e.hire_date or exists (
    select from public.crewden_employments o where o.employee_id = e.id and o.id <> p_id
      and o.last_day >= coalesce(p_first_day, '-infinity') and coalesce(o.first_day, '-infinity') <= p_last_day) then
    raise exception '% worked here at another time on some of these days.', e.first_name using errcode = '23514';
  end if;
  update public.crewden_employments set first_day = p_first_day, last_day = p_last_day where id = p_id;
  -- Equity hears of it where it hears of all days.
  update public.crewden_employees set hire_date = hire_date where id = e.id;
end $$;

select app.offer('public.crewden_correct_time(uuid,date,date)', 'authenticated');

create or replace function app.rule_people(p_table regclass, p_is_unnamed boolean) returns void language plpgsql set search_path = '' as $$
declare
  k constant app.people_kinds := (select k from app.people_kinds k join pg_class on relname = k.name where oid = p_table);
  v_here constant text := 'workspace_id = any ((select app.my_workplaces())::uuid[])';
  v_hr constant text := format('workspace_id = any ((select %s)::uuid[])', case
    when k.owner_right = any ('{cases,private}') then 'app.my_case_workspaces()' when k.owner_right = 'pay' then 'app.my_pay_workspaces(''payroll.edit'')'
    else 'app.my_hr_workspaces()' end);
  v_first constant text := k.people[1];
  -- Without a person in it, a record is about nobody.
  v_mine constant text := coalesce((
    select string_agg(format('%I = any ((select %s)::uuid[])', c, case when k.is_paper then 'app.my_paper_people()' else 'app.my_people()' end), ' or ')
    from unnest(k.people) c), 'false');
  v_own constant text := case when v_first is null then 'false' else format('%I = any ((select app.my_people())::uuid[])', v_first) end;
  -- What is for everybody judges nobody.
  v_decides constant text := v_hr || case when v_first is null or k.owner_right = any ('{shared,notices}') then ''
    else format(' and coalesce(%I <> all ((select app.my_judged_people())::uuid[]), true)', v_first) end;
  v_read text;
  v_add text;
  v_change text;
  v_giver constant text := case when k.people[2] is null then 'false' else format('%I = any ((select app.my_people())::uuid[])', k.people[2]) end;
  -- What isn't shared yet is its writer's to go on with.
  v_is_draft constant text := case when k.seen = 'true' then 'false' else format('not (%s)', k.seen) end;
  v_check text;
begin
  v_read := case k.owner_right
    when 'shared' then v_here when 'booked' then v_here
    when 'notices' then format('%s and status = ''published'' or %s', v_here, v_hr)
    when 'hr' then v_decides
    when 'cases' then format('%s or created_by = (select auth.uid()) and %s', v_decides, v_here)
    when 'pay' then format('workspace_id = any ((select app.my_pay_workspaces(''payroll.view''))::uuid[]) or %s', v_mine)
    when 'given' then format('%s or %s or %s and %s', v_decides, v_giver, v_own, k.seen)
    else format('%s or (%s) and %s', v_decides, v_mine, k.seen) end;
  v_add := case
    when k.owner_right = any ('{booked,own,private,asked,cases}') then format('%s or %s', v_decides, v_own)
    when k.owner_right = 'given' then format('%s or %s', v_decides, v_giver)
    else v_decides end;
  if p_is_unnamed then
    v_read := format('%s or is_anonymous and %s and app.wrote_unnamed(id)', v_read, v_here);
    v_add := v_add || ' or is_anonymous and app.wrote_unnamed(id)';
  end if;
  v_change := case
    when k.owner_right = any ('{booked,own,private}') then format('%s or %s', v_decides, v_own)
    when k.owner_right = 'asked' then format('%s or %s and status = %s', v_decides, v_own, (
      select column_default from information_schema.columns where table_schema = 'public' and table_name = k.name and column_name = 'status'))
    when k.owner_right = 'given' then format('%s or %s and %s', v_decides, v_giver, v_is_draft)
    else v_decides end;
  v_check := case when k.owner_right = 'given' then format('%s or %s', v_decides, v_giver) else v_change end;
  execute format('drop policy if exists read on %s', p_table);
  execute format('drop policy if exists add on %s', p_table);
  execute format('drop policy if exists change on %s', p_table);
  execute format('drop policy if exists remove on %s', p_table);
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, v_read);
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, v_add);
  execute format('create policy change on %s for update to authenticated using (%s) with check (%s)', p_table, v_change, v_check);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, v_change);
end $$;

create or replace function public.crewden_acknowledge(p_table text, p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace uuid;
  v_person uuid;
begin
  if p_table = 'crewden_notice_board' then
    select workspace_id into v_workspace from public.crewden_notice_board where id = p_id and requires_acknowledgment and status = 'published';
  elsif p_table = 'crewden_policies' then
    select workspace_id into v_workspace from public.crewden_policies where id = p_id and requires_acknowledgment;
  end if;
  select id into v_person from public.crewden_employees where workspace_id = v_workspace and id = any (app.my_people());
  if v_person is null then raise exception 'There is nothing here for you to confirm.' using errcode = '42501'; end if;
  insert into public.crewden_acknowledgments (workspace_id, record_id, employee_id) values (v_workspace, p_id, v_person) on conflict do nothing;
  if not found then return; end if;
  if p_table = 'crewden_notice_board' then
    update public.crewden_notice_board set acknowledgment_count = acknowledgment_count + 1 where id = p_id;
  else
    update public.crewden_policies set acknowledgment_count = acknowledgment_count + 1 where id = p_id;
  end if;
end $$;

select app.offer('public.crewden_acknowledge(text,uuid)', 'authenticated');

create or replace function app.refuse_open_words() returns trigger language plpgsql set search_path = '' as $$
declare
  v_words constant text := (
    select string_agg(distinct replace(word[1], '_', ' '), ', ') from regexp_matches(concat_ws(' ', new.title, new.content), '\{\{\s*([A-Za-z0-9_]+)\s*\}\}', 'g') word);
begin
  if v_words is not null then
    raise exception 'Some words in braces are still to be filled in: %.', v_words using errcode = '23514';
  end if;
  return new;
end $$;

create or replace function app.salary_text(e public.crewden_employees) returns text language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select app.money_text(id, e.salary, coalesce(e.salary_currency, base_currency)) from public.ledgra_companies
      where workspace_id = e.workspace_id order by created_at, id limit 1),
    concat_ws(' ', e.salary_currency, to_char(e.salary, 'FM999,999,999,990.00')))
  where e.salary is not null
$$;

create or replace function app.letter_facts(p_employee_id uuid, p_workspace_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_strip_nulls(jsonb_build_object(
    'employee_name', e.first_name || ' ' || e.last_name, 'first_name', e.first_name, 'last_name', e.last_name, 'email', e.email,
    'job_title', e.job_title, 'department', d.name, 'manager_name', m.first_name || ' ' || m.last_name,
    'start_date', to_char(e.hire_date, 'FMDD FMMonth YYYY'), 'hire_date', to_char(e.hire_date, 'FMDD FMMonth YYYY'),
    'last_day', to_char(e.termination_date, 'FMDD FMMonth YYYY'), 'today', to_char(current_date, 'FMDD FMMonth YYYY'),
    'company_name', w.name, 'salary', case when e.workspace_id = any (app.my_pay_workspaces('payroll.view')) then app.salary_text(e) end))
  from public.crewden_employees e join public.workspaces w on w.id = e.workspace_id
  left join public.crewden_departments d on d.id = e.department_id left join public.crewden_employees m on m.id = e.manager_id
  where e.id = p_employee_id and e.workspace_id = p_workspace_id and p_workspace_id = any (app.my_hr_workspaces())
$$;

create or replace function public.crewden_me(p_workspace_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'person_ids', (select coalesce(jsonb_agg(id order by employment_status = any ('{terminated,resigned}'), created_at desc), '[]')
      from public.crewden_employees where id = any ((select app.my_paper_people())::uuid[]) and workspace_id = p_workspace_id),
    'has_left', p_workspace_id <> all (app.my_workplaces()),
    'judged', to_jsonb(app.my_judged_people()),
    'is_hr', p_workspace_id = any (app.my_hr_workspaces()),
    'handles_cases', p_workspace_id = any (app.my_case_workspaces()),
    'sees_pay', p_workspace_id = any (app.my_pay_workspaces('payroll.view')),
    'edits_pay', p_workspace_id = any (app.my_pay_workspaces('payroll.edit')),
    'currency', app.people_currency(p_workspace_id),
    'pay_currency', app.home_currency(p_workspace_id),
    'own_currency', (select app.pay_currency(id) from public.crewden_employees where workspace_id = p_workspace_id and account_id = auth.uid()),
    'company_country', (select address ->> 'country' from public.ledgra_companies where workspace_id = p_workspace_id order by created_at, id limit 1),
    'has_finance', exists (select from public.ledgra_companies where workspace_id = p_workspace_id),
    -- Where finance itself is closed to somebody, no button leads there.
    'runs_payroll', exists (select from public.ledgra_companies where workspace_id = p_workspace_id and id = any (app.my_finance_companies('payroll.edit'))),
    'pays_in', to_jsonb(app.my_paying_companies()),
    -- Everyone who works here hands in what they paid; finance itself opens to few.
    'claims_expenses', exists (select from public.ledgra_companies where workspace_id = p_workspace_id)
      and (p_workspace_id = any (app.my_hr_workspaces()) or exists (select from public.crewden_employees where workspace_id = p_workspace_id and id = any (app.my_people()))),
    'opens_expenses', exists (select from public.ledgra_companies where workspace_id = p_workspace_id and id = any (app.my_finance_companies('expenses.edit'))),
    'hires', p_workspace_id = any (app.my_hiring_workspaces()),
    'acknowledged', (select coalesce(jsonb_agg(record_id), '[]') from public.crewden_acknowledgments
      where workspace_id = p_workspace_id and employee_id = any (app.my_people())))
  where p_workspace_id = any (app.my_workplaces())
    or exists (select from public.crewden_employees where workspace_id = p_workspace_id and id = any ((select app.my_paper_people())::uuid[]))
$$;

select app.offer('public.crewden_me(uuid)', 'authenticated');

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

create or replace function app.save_expense(p_company_id uuid, p_expense jsonb, p_submit boolean, p_for uuid default auth.uid()) returns public.ledgra_expenses
language plpgsql security definer set search_path = '' as $$
declare
  v_old public.ledgra_expenses;
  v public.ledgra_expenses;
  v_base constant text := (select base_currency from public.ledgra_companies where id = p_company_id);
begin
  perform app.lock_books(p_company_id);
  -- A new expense brings its id along, so that one whose answer got lost isn't handed in twice.
  if exists (select from public.ledgra_expenses where id = (p_expense ->> 'new_id')::uuid and submitted_by = p_for) then
    p_expense := p_expense || jsonb_build_object('id', p_expense -> 'new_id');
  end if;
  -- Approvals go by the id. Under that of a bill, a taxi's would stand for it.
  if exists (
    select from public.ledgra_bills where id = (p_expense ->> 'new_id')::uuid
    union all select from public.ledgra_purchase_orders where id = (p_expense ->> 'new_id')::uuid
    union all select from public.ledgra_reimbursement_runs where id = (p_expense ->> 'new_id')::uuid)
  then
    raise exception 'Expense not found' using errcode = 'PT404';
  end if;
  perform app.require_keys(p_expense, '{id,new_id,date,amount,tax_amount,currency,exchange_rate,description,category_account_id,'
    'payment_account_id,contact_id,notes,is_billable,project_id,receipt_url,receipt_hash,payment_source,policy_violations,claim_category}');
  if p_expense ->> 'id' is not null then
    v_old := app.expense_for_change((p_expense ->> 'id')::uuid);
    if v_old.company_id <> p_company_id then raise exception 'Expense not found' using errcode = 'PT404'; end if;
    if v_old.submitted_by is distinct from auth.uid() and not v_old.id = any (app.my_documents_to_approve())
      and not p_company_id = any (app.my_finance_companies('purchases.edit') || app.my_finance_companies('expenses.approve')) then
      raise exception 'You may only change your own expenses.' using errcode = '42501';
    elsif v_old.status not in ('pending', 'rejected') then
      raise exception 'This expense is %, so it stays as it is. Reject it to have it changed.', v_old.status using errcode = 'PT409';
    end if;
  else
    v_old.id := coalesce((p_expense ->> 'new_id')::uuid, gen_random_uuid());
    v_old.company_id := p_company_id;
    v_old.created_by := auth.uid();
    v_old.created_at := clock_timestamp();
    v_old.submitted_by := p_for;
    v_old.status := 'pending';
    v_old.tax_amount := 0;
    v_old.currency := v_base;
    v_old.is_billable := false;
    v_old.payment_source := 'personal_card';
    v_old.policy_violations := '[]';
  end if;
  v := jsonb_populate_record(v_old, p_expense);
  v.updated_at := now();
  v.description := trim(v.description);
  v.currency := upper(v.currency);
  v.amount := round(v.amount, app.booked_digits(v.currency));
  v.tax_amount := round(coalesce(v.tax_amount, 0), app.booked_digits(v.currency));
  if v.currency = v_base then v.exchange_rate := null; end if;
  if v.date is null or v.date not between '1900-01-01' and '2999-12-31' then
    raise exception 'Enter the date of the expense' using errcode = '23514';
  elsif not coalesce(v.amount > 0, false) then
    raise exception 'Amount must be greater than zero' using errcode = '23514';
  elsif coalesce(v.description, '') = '' then
    raise exception 'Description is required' using errcode = '23514';
  elsif v.tax_amount > v.amount then
    raise exception 'Tax amount cannot exceed total amount' using errcode = '23514';
  -- Whoever decides opens it, so it leads to a file that was handed in here and nowhere else.
  elsif v.receipt_url is distinct from v_old.receipt_url and v.receipt_url
    !~ format('^receipts/%s/(%s|%s)/[^/]+$', p_company_id, v.submitted_by, auth.uid())
  then
    raise exception 'This file isn''t a receipt of this expense.' using errcode = '22023';
  end if;
  if p_submit and v_old.submitted_by is not distinct from p_for then
    v.status := 'pending';
    v.rejected_reason := null;
    v.submitted_at := case when v_old.status = 'pending' then coalesce(v_old.submitted_at, now()) else now() end;
  end if;

  insert into public.ledgra_expenses select v.* on conflict (id) do update set
    date = excluded.date, amount = excluded.amount, tax_amount = excluded.tax_amount, currency = excluded.currency,
    exchange_rate = excluded.exchange_rate, description = excluded.description, category_account_id = excluded.category_account_id,
    payment_account_id = excluded.payment_account_id, contact_id = excluded.contact_id, notes = excluded.notes,
    is_billable = excluded.is_billable, project_id = excluded.project_id, status = excluded.status, submitted_at = excluded.submitted_at,
    rejected_reason = excluded.rejected_reason, receipt_url = excluded.receipt_url, receipt_hash = excluded.receipt_hash,
    payment_source = excluded.payment_source, policy_violations = excluded.policy_violations, claim_category = excluded.claim_category
    -- Someone else's expense isn't written over by a new one that claims its id.
    where p_expense ->> 'id' is not null
  returning * into v;
  if v.id is null then raise exception 'Expense not found' using errcode = 'PT404'; end if;

  -- What was agreed to is this amount, of this kind.
  if (v.amount, v.currency, v.exchange_rate, v.payment_source) is distinct from
    (v_old.amount, v_old.currency, v_old.exchange_rate, v_old.payment_source) or v.status <> v_old.status
  then
    perform app.end_requests(v.id);
  end if;
  if v.status = 'pending' and v.submitted_at is not null then
    perform app.put_up(p_company_id, 'expense', v.id, app.expense_worth(v), v.submitted_by);
    -- Where a rule names someone, the request tells of itself.
    if (v_old.status <> 'pending' or v_old.submitted_at is null)
      and not exists (select from public.ledgra_approval_requests where document_id = v.id and status = 'pending')
    then
      perform app.tell_finance(p_company_id, 'approval.requested', jsonb_build_object('id', v.id, 'document_id', v.id, 'place', 'expenses',
        'text', format('An expense waits for an approval: %s, %s.', v.description, app.money_text(p_company_id, v.amount, v.currency))));
    end if;
  end if;
  return v;
end $$;

create or replace function app.may_use_receipts(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path
    cross join lateral (select string_to_array(path, '/') as parts, substr(path, length(split_part(path, '/', 1)) + length('/fiscora/') + 1) as key) p
    where not exists (
      select from public.ledgra_companies c
      where c.id::text = parts[4] and c.workspace_id::text = parts[1] and case
        when p_write then parts[5] = auth.uid()::text and c.id = any (app.my_finance_companies('expenses.edit') || app.my_claim_companies()) and not exists (
          select from public.ledgra_expenses e where e.receipt_url = key and e.status in ('approved', 'reimbursed'))
        else parts[5] = auth.uid()::text and c.id = any (app.my_finance_companies('expenses.view') || app.my_claim_companies())
          or exists (select from public.ledgra_expenses e where e.receipt_url = key and e.submitted_by = auth.uid() and c.id = any (app.my_claim_companies()))
          or c.id = any (app.my_finance_companies('purchases.view')) or c.id = any (app.my_finance_companies('expenses.approve'))
          or exists (select from public.ledgra_expenses e where e.receipt_url = key and e.id = any (app.my_documents_to_approve())) end))
$$;

create or replace function app.my_claim_companies() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.ledgra_companies
  where workspace_id in (select workspace_id from public.crewden_employees where id = any ((select app.my_paper_people())::uuid[]))
    or workspace_id = any (app.my_hr_workspaces())
$$;

create or replace function public.inkseal_add_envelope(p_document jsonb, p_signers jsonb, p_event jsonb default '{}')
returns jsonb language plpgsql security definer set search_path = '' as $$
begin
  if not app.may_send((p_document ->> 'workspace_id')::uuid, (p_document ->> 'is_personal')::boolean) then
    raise exception 'You can''t send agreements in this workspace.' using errcode = '42501';
  end if;
  perform app.require_few_fields(p_signers);
  return app.write_envelope(p_document, p_signers, p_event || jsonb_build_object('user_id', auth.uid()));
end $$;

select app.offer('public.inkseal_add_envelope(jsonb,jsonb,jsonb)', 'authenticated');

create or replace function public.inkseal_require_own(p_document_id uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
declare v_document public.inkseal_documents;
begin
  select * into v_document from public.inkseal_documents
  where id = p_document_id and app.may_send(workspace_id, is_personal);
  if v_document.id is null then
    raise exception 'This agreement doesn’t exist, or is not open to you.' using errcode = 'PT404', detail = 'not_found';
  elsif not app.is_own_agreement(v_document) then
    perform app.refuse_colleague(v_document);
  end if;
end $$;

select app.offer('public.inkseal_require_own(uuid)', 'authenticated');

create or replace function public.inkseal_signing_token(p_signer_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare v_signer public.inkseal_signers;
begin
  select s.* into v_signer from public.inkseal_signers s join public.inkseal_documents d on d.id = s.document_id
  where s.id = p_signer_id and auth.uid() in (d.created_by, d.owner_id)
    and app.may_send(d.workspace_id, d.is_personal);
  if v_signer.id is null then
    raise exception 'Only the sender can hand over this link.' using errcode = '42501';
  end if;
  update public.inkseal_links set handed_by = auth.uid() where signer_id = v_signer.id and way = 'hand';
  perform app.note_agreement(v_signer.document_id, v_signer.id, 'link_copied', '{}',
    jsonb_build_object('user_id', auth.uid()));
  return v_signer.signing_token;
end $$;

select app.offer('public.inkseal_signing_token(uuid)', 'authenticated');

create or replace function app.agreement_files(p_ids uuid[]) returns text[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(path), '{}') from (
    select split_part(split_part(file, '/inkseal-documents/', 2), '?', 1) from (
      select unnest(array[file_url, signed_file_url]) from public.inkseal_documents where id = any (p_ids)
      union all select file_url from public.inkseal_document_versions where document_id = any (p_ids)) f (file)
    union select path from public.inkseal_file_digests where document_id = any (p_ids)) files (path)
  where path <> ''
$$;

create or replace function app.my_closed_agreement_files() returns text[] language sql stable security definer set search_path = '' as $$
  select app.agreement_files(app.my_closed_agreements())
$$;

create or replace function app.my_hiring_files() returns text[] language sql stable security definer set search_path = '' as $$
  select app.agreement_files(array(select id from public.inkseal_documents where is_personal and workspace_id = any (app.my_hiring_workspaces())))
$$;

create or replace function app.may_send(p_workspace_id uuid, p_is_personal boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce(p_workspace_id = any (app.my_agreement_workspaces()) or p_is_personal and p_workspace_id = any (app.my_hiring_workspaces()), false)
$$;

create or replace function public.may_hire(p_workspace_id uuid) returns boolean language sql stable security definer set search_path = '' as $$
  select p_workspace_id = any (app.my_hiring_workspaces())
$$;

select app.offer('public.may_hire(uuid)', 'authenticated');

create or replace function app.take_scrivana_document(p_document_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.scrivana_documents
  where id = p_document_id
    and (workspace_id = any (case when was_sent then app.my_agreement_workspaces() else app.my_workspaces('editor') end)
      or is_personal and workspace_id = any (app.my_hiring_workspaces()))
    and not (is_personal and id = any (app.my_closed_documents()))
  for no key update;
  if not found then
    raise exception 'You can''t change this document, or it no longer exists.' using errcode = '42501';
  end if;
end $$;

create or replace function public.link_scrivana_agreement(p_document_id uuid, p_agreement_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (
    select from public.scrivana_documents d join public.inkseal_documents a using (workspace_id)
    where d.id = p_document_id and a.id = p_agreement_id and app.may_send(d.workspace_id, d.is_personal)
      -- Signatures under something else are none under this document.
      and app.is_own_agreement(a) and not exists (
        select from public.inkseal_signers where document_id = a.id and status in ('signed', 'completed'))
  ) then
    raise exception 'You can''t send this document, or it no longer exists.' using errcode = '42501';
  end if;
  update public.scrivana_documents set agreement_id = p_agreement_id, was_sent = true where id = p_document_id;
  perform app.mark_agreement_of(d) from public.scrivana_documents d where id = p_document_id and is_personal;
  -- From now on the document is its sender's: a colleague's link would go on showing it to whom they like.
  delete from public.scrivana_share_links where document_id = p_document_id and created_by is distinct from auth.uid();
  -- What was signed in an earlier agreement stays on record.
  delete from public.scrivana_signatures s where s.document_id = p_document_id and (s.status = 'pending'
    or s.agreement_signer_id in (select id from public.inkseal_signers where document_id = p_agreement_id));
  insert into public.scrivana_signatures (document_id, signer_id, signer_email, signer_name, position, status, agreement_signer_id)
  select p_document_id, auth.uid(), email, name, order_position, status, id
  from public.inkseal_signers where document_id = p_agreement_id and role <> 'cc';
end $$;

select app.offer('public.link_scrivana_agreement(uuid,uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

select app.lock_table('public.crewden_acknowledgments');
revoke insert, update, delete on public.crewden_acknowledgments from authenticated;
create policy read on public.crewden_acknowledgments for select to authenticated
  using (workspace_id = any ((select app.my_hr_workspaces())::uuid[]) or employee_id = any ((select app.my_people())::uuid[]));

-- Managers write the reviews in which they are named. Surveys take no answers, so only HR needs their questions.
update app.people_kinds set owner_right = 'given' where name = 'crewden_reviews';
update app.people_kinds set owner_right = 'hr' where name = 'crewden_surveys';
select app.rule_people('public.crewden_reviews', false);
select app.rule_people('public.crewden_surveys', false);

create trigger tell_given after insert or update of status on public.crewden_reviews for each row
  execute function app.tell_given('submitted', 'You have a review to read', 'review_period', 'reviews/reviews');
create trigger tell_given after insert or update of status on public.crewden_letters for each row
  execute function app.tell_given('sent', 'You have a letter', 'title', 'letters/letters');
create trigger refuse_open_words before insert or update of status, title, content on public.crewden_letters for each row
  when (new.status = 'sent') execute function app.refuse_open_words();

alter policy read_own on public.ledgra_expenses
  using ((submitted_by = (select auth.uid()) or created_by = (select auth.uid()))
    and company_id = any ((select app.my_finance_companies('expenses.view') || app.my_claim_companies())::uuid[]));
create or replace view public.crewden_expense_claims with (security_invoker = true) as
select e.id, app.workspace_of_company(e.company_id) as workspace_id, e.company_id, e.created_at, e.description as title, e.notes as description, e.amount, e.currency, e.date as expense_date,
  case e.status when 'reimbursed' then 'paid' when 'pending' then 'submitted' else e.status end as status, e.submitted_by,
  coalesce(e.claim_category, 'general') as category, app.person_with(app.workspace_of_company(e.company_id), e.submitted_by) as employee_id
from public.ledgra_expenses e;

-- Whoever hires writes offers and contracts, and sends them to be signed.
create policy hiring on public.scrivana_documents to authenticated
  using (is_personal and workspace_id = any ((select app.my_hiring_workspaces())::uuid[]));
alter policy of_agreement on public.scrivana_documents
  using (not was_sent or workspace_id = any ((select app.my_agreement_workspaces())::uuid[])
    or is_personal and workspace_id = any ((select app.my_hiring_workspaces())::uuid[]));
create policy hiring on public.inkseal_documents to authenticated
  using (is_personal and workspace_id = any ((select app.my_hiring_workspaces())::uuid[]));
do $$
declare v_table regclass;
begin
  foreach v_table in array '{public.scrivana_versions,public.scrivana_comments,public.scrivana_activity,public.scrivana_approvals,public.scrivana_recipients,public.scrivana_signatures,public.scrivana_edits}'::regclass[] loop
    execute format('create policy hiring on %s to authenticated using (document_id in (
      select id from public.scrivana_documents where is_personal and workspace_id = any ((select app.my_hiring_workspaces())::uuid[])))', v_table);
  end loop;
end $$;
create policy "hiring adds agreements" on storage.objects for insert to authenticated
  with check (bucket_id = 'inkseal-documents' and split_part(name, '/', 1) = any ((select app.my_hiring_workspaces())::text[]));
-- Whoever stores a file reads it back, and later those of the papers.
create policy "hiring reads agreements" on storage.objects for select to authenticated
  using (bucket_id = 'inkseal-documents' and split_part(name, '/', 1) = any ((select app.my_hiring_workspaces())::text[])
    and (owner_id::text = (select auth.uid())::text or name = any ((select app.my_hiring_files())::text[])));
alter policy "agreement files are for editors" on storage.objects using (bucket_id <> 'inkseal-documents'
  or split_part(name, '/', 1) = any ((select app.my_folders('workspace', 'editor'))::text[])
    and split_part(name, '/', 1) <> all ((select app.my_reduced_workspaces())::text[])
  or split_part(name, '/', 1) = any ((select app.my_hiring_workspaces())::text[])
    and (owner_id::text = (select auth.uid())::text or name = any ((select app.my_hiring_files())::text[])));

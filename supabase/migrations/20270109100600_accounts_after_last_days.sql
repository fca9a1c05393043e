-- What becomes of an account after a last day, and who takes over.
alter table public.crewden_employees
  add column keeps_access boolean not null default false,
  add column successor_id uuid references public.crewden_employees (id) on delete set null,
  add column handed_over jsonb not null default '{}',
  -- In which money they are paid today.
  add column salary_currency text;
create index on public.crewden_employees (successor_id) where successor_id is not null;

-- What somebody had before their last day, to be given back where that is corrected. Only functions of the database read it.
create table app.ended_places (
  workspace_id uuid,
  user_id uuid,
  role text not null,
  books jsonb,
  appointment jsonb,
  primary key (workspace_id, user_id),
  foreign key (workspace_id, user_id) references public.workspace_members (workspace_id, user_id) on delete cascade
);

alter table public.crewden_salaries add column currency text;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.salary_on(uuid,date);

drop function crewden_leave(uuid,date,text);

drop function crewden_set_salary(uuid,numeric,date,text);

drop function app.note_salary(crewden_employees,numeric,date,text);

drop function crewden_hire(uuid,jsonb,uuid,numeric);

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
  update public.crewden_employees e set salary = s.salary, salary_currency = s.currency from (
    select p.id as person, now_held.salary, now_held.currency from public.crewden_employees p cross join lateral app.salary_on(p.id, v_today) now_held
    where p.workspace_id = p_workspace_id and p.id in (select employee_id from public.crewden_salaries where workspace_id = p_workspace_id and from_day > v_since - 40)
      and (p.salary, p.salary_currency) is distinct from (now_held.salary, now_held.currency) limit 1000) s
  where e.id = s.person;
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
  for v in
    with told as (delete from app.untold_cases where workspace_id = p_workspace_id returning what, place)
    select what, place, count(*) as number from told group by 1, 2
  loop
    perform app.tell_handlers(p_workspace_id, format('%s without a name', v.what), case when v.number > 1 then format('%s of them', v.number) end, v.place);
  end loop;
  return false;
end $$;

select app.offer('public.crewden_daily(uuid,date)', 'service_role');

create or replace function app.guard_people() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_old constant jsonb := case when tg_op = 'UPDATE' then to_jsonb(old) else '{}' end;
  v_changed constant text[] := array(
    select key from jsonb_each(to_jsonb(new)) n where n.value is distinct from coalesce(v_old -> n.key, 'null') and key <> 'updated_at');
  v_pays constant boolean := new.workspace_id = any (app.my_pay_workspaces('payroll.edit'));
  v_is_admin constant boolean := new.workspace_id = any (app.my_workspaces('admin'));
begin
  if new.workspace_id <> all (app.my_hr_workspaces()) and not v_changed <@ '{sharewick_shareholder_id,salary,salary_currency}' then
    raise exception 'People are looked after by HR.' using errcode = '42501';
  elsif v_changed && '{salary,salary_currency}' and not v_pays then
    raise exception 'Your role doesn''t allow you to change what people earn.' using errcode = '42501';
  elsif tg_op = 'UPDATE' and new.id = any (app.my_judged_people())
    and not v_changed <@ '{phone,avatar_url,date_of_birth,gender,nationality,skills,sharewick_shareholder_id}' then
    raise exception 'This is your own record. Somebody else in HR changes it.' using errcode = '42501';
  -- Payroll and equity look for people by their address, too: under a colleague's, someone would pass for them.
  elsif tg_op = 'UPDATE' and 'email' = any (v_changed) and (app.is_on_payroll(new.id) or old.salary is not null) and not v_pays then
    raise exception 'Payroll knows % by this address. Ask whoever looks after pay to change it.', new.first_name using errcode = '42501';
  elsif 'account_id' = any (v_changed) and not v_is_admin then
    raise exception 'Only an admin can say whose account this is.' using errcode = '42501';
  -- Vesting ends with the last day of whoever holds the shares.
  elsif 'sharewick_shareholder_id' = any (v_changed) and exists (
    select from public.sharewick_shareholders h join public.sharewick_companies c on c.id = h.company_id
    where h.id = new.sharewick_shareholder_id and c.workspace_id <> new.workspace_id
      or h.id in (new.sharewick_shareholder_id, (v_old ->> 'sharewick_shareholder_id')::uuid) and c.workspace_id = new.workspace_id
        and c.id <> all (app.my_companies('people', true))) then
    raise exception 'Whoever looks after equity ties people to their shares.' using errcode = '42501';
  elsif 'leaves_as' = any (v_changed) or tg_op = 'UPDATE' and v_changed && '{keeps_access,successor_id,handed_over}' then
    raise exception 'Use "Last day" for whoever leaves.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.keep_people_apart() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  -- A blank before a name would put it on top of every list.
  new.first_name := trim(new.first_name);
  new.last_name := trim(new.last_name);
  if new.department_id is not null and (tg_op = 'INSERT' or new.department_id is distinct from old.department_id)
    and not exists (select from public.crewden_departments where id = new.department_id and workspace_id = new.workspace_id) then
    raise exception 'This department no longer exists.' using errcode = '23503';
  end if;
  if new.manager_id is not null and (tg_op = 'INSERT' or new.manager_id is distinct from old.manager_id) then
    perform pg_advisory_xact_lock(hashtextextended('managers ' || new.workspace_id, 0));
    if not exists (select from public.crewden_employees where id = new.manager_id and workspace_id = new.workspace_id) and new.manager_id <> new.id then
      raise exception 'This manager no longer exists.' using errcode = '23503';
    elsif exists (
      with recursive above (id) as (
        select new.manager_id union select e.manager_id from above a join public.crewden_employees e on e.id = a.id where e.manager_id is not null)
      select from above where id = new.id
    ) then
      raise exception '% would be their own manager, by way of others.', new.first_name using errcode = '23514';
    end if;
  end if;
  return new;
end $$;

create or replace function public.crewden_hire(p_workspace_id uuid, p_person jsonb, p_applicant_id uuid default null, p_salary numeric default null, p_currency text default null) returns uuid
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
  if p_salary is not null then perform public.crewden_set_salary(v_id, p_salary, v_first_day, null, p_currency); end if;
  return v_id;
end $$;

select app.offer('public.crewden_hire(uuid,jsonb,uuid,numeric,text)', 'authenticated');

create or replace function public.crewden_directory(p_workspace_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_is_hr constant boolean := p_workspace_id = any (app.my_hr_workspaces());
  v_is_here constant boolean := p_workspace_id = any (app.my_workplaces());
  v_own constant uuid[] := app.my_paper_people();
  v_until constant date := case when p_workspace_id = any (app.my_staff_workspaces()) then '2999-12-31' else app.people_day(p_workspace_id) end;
  v_sees_pay constant boolean := p_workspace_id = any (app.my_pay_workspaces('payroll.view'));
  v_money jsonb := '{}';
begin
  -- HR agrees on amounts in the money in which people are paid.
  if v_is_hr or v_sees_pay then
    select coalesce(jsonb_object_agg(e.id, jsonb_build_object('pay_currency', coalesce(e.salary_currency, app.payroll_currency(t.country)))
      || case when v_sees_pay then jsonb_build_object('pay_country', t.country) else '{}' end), '{}')
    into v_money from public.crewden_employees e left join (
      select distinct on (crewden_id) crewden_id, country from public.ledgra_employees
      where country is not null and company_id in (select id from public.ledgra_companies where workspace_id = p_workspace_id)
      order by crewden_id, created_at, id) t on t.crewden_id = e.id
    where e.workspace_id = p_workspace_id and num_nonnulls(e.salary_currency, t.country) > 0;
  end if;
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', id, 'first_name', first_name, 'last_name', last_name, 'email', email, 'phone', phone,
      'job_title', job_title, 'department_id', department_id, 'manager_id', manager_id, 'avatar_url', avatar_url, 'employment_type', employment_type)
      || case when v_is_hr then jsonb_build_object('employment_status', employment_status, 'hire_date', hire_date,
        'termination_date', termination_date, 'leaves_as', leaves_as) else '{}' end || coalesce(v_money -> id::text, '{}') order by first_name, last_name, id), '[]')
    from public.crewden_employees where workspace_id = p_workspace_id and (id = any (v_own)
      or v_is_here and (v_is_hr or employment_status <> all ('{terminated,resigned}') and (hire_date is null or hire_date <= v_until))));
end $$;

select app.offer('public.crewden_directory(uuid)', 'authenticated');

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
    select coalesce(jsonb_agg(jsonb_build_object('first_day', first_day, 'last_day', last_day) order by last_day desc), '[]')
    from public.crewden_employments where employee_id = p_id));
  if e.workspace_id <> all (app.my_hr_workspaces()) or p_id = any (app.my_judged_people()) then
    v_hidden := '{notes,account_id,leaves_as,keeps_access,successor_id,handed_over}';
    if e.termination_date >= app.people_day(e.workspace_id) then v_hidden := v_hidden || '{termination_date}'; end if;
  else
    -- What their account opens.
    v_more := v_more || jsonb_build_object('place', (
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

create or replace function public.crewden_leave(
  p_employee_id uuid, p_last_day date, p_status text default 'resigned', p_keeps_access boolean default false, p_successor_id uuid default null
) returns void language plpgsql security definer set search_path = '' as $$
declare e constant public.crewden_employees := app.require_hr(p_employee_id);
begin
  if p_last_day is null then
    raise exception 'Say which day is their last one.' using errcode = '23514';
  elsif p_status <> all ('{resigned,terminated}') then
    raise exception 'Somebody resigns or is terminated.' using errcode = '22023';
  elsif p_successor_id = e.id or p_successor_id is not null and not exists (
    select from public.crewden_employees where id = p_successor_id and workspace_id = e.workspace_id) then
    raise exception 'Choose somebody else of this company to take over.' using errcode = '23503';
  end if;
  update public.crewden_employees set keeps_access = p_keeps_access, successor_id = p_successor_id where id = e.id;
  perform app.let_go(e.id, p_last_day, p_status);
end $$;

select app.offer('public.crewden_leave(uuid,date,text,boolean,uuid)', 'authenticated');

create or replace function app.follow_employment() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_was_gone constant boolean := old.employment_status = any ('{terminated,resigned}');
  v_is_gone constant boolean := new.employment_status = any ('{terminated,resigned}');
begin
  if v_is_gone and not new.keeps_access and (not v_was_gone or old.keeps_access) then
    perform app.end_place(new);
  elsif v_was_gone and not v_is_gone and new.hire_date is distinct from old.hire_date then
    delete from app.ended_places where workspace_id = new.workspace_id and user_id = new.account_id;
  elsif v_was_gone and (not v_is_gone or new.keeps_access and not old.keeps_access) then
    perform app.give_place_back(new);
  end if;
  if v_is_gone and (not v_was_gone or new.successor_id is distinct from old.successor_id) then
    perform app.take_reports_back(old);
    perform app.hand_reports_over(new);
  elsif v_was_gone and not v_is_gone and new.hire_date is not distinct from old.hire_date then
    perform app.take_reports_back(old);
  end if;
  return null;
end $$;

create or replace function app.end_place(e public.crewden_employees) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_account constant uuid := coalesce(e.account_id, app.member_with(e.workspace_id, e.email));
  v_role constant text := (select role from public.workspace_members where workspace_id = e.workspace_id and user_id = v_account);
begin
  if v_role is null or v_role = 'guest' then return; end if;
  if app.role_rank(v_role) >= 3 or e.account_id is null then
    perform app.tell_person(e.workspace_id, array(
      select user_id from public.workspace_members
      where workspace_id = e.workspace_id and app.role_rank(role) >= case when app.role_rank(v_role) >= 3 then 4 else 3 end and user_id <> v_account),
      format('%s %s has left, and is still %s here', e.first_name, e.last_name, case when v_role = 'viewer' then 'a viewer' else 'an ' || v_role end),
      'Say whether their account stays open', 'person/' || e.id);
    return;
  end if;
  insert into app.ended_places (workspace_id, user_id, role, books, appointment)
  values (e.workspace_id, e.account_id, v_role,
    (select jsonb_agg(to_jsonb(m)) from public.ledgra_members m join public.ledgra_companies c on c.id = m.company_id
      where c.workspace_id = e.workspace_id and m.user_id = e.account_id),
    (select to_jsonb(r) from public.crewden_roles r where workspace_id = e.workspace_id and user_id = e.account_id))
  on conflict (workspace_id, user_id) do update set role = excluded.role, books = excluded.books, appointment = excluded.appointment;
  update public.workspace_members set role = 'guest' where workspace_id = e.workspace_id and user_id = e.account_id;
end $$;

create or replace function app.give_place_back(e public.crewden_employees) returns void language plpgsql security definer set search_path = '' as $$
declare v app.ended_places;
begin
  delete from app.ended_places where workspace_id = e.workspace_id and user_id = e.account_id returning * into v;
  update public.workspace_members set role = v.role where workspace_id = v.workspace_id and user_id = v.user_id and role = 'guest';
  if not found then return; end if;
  insert into public.ledgra_members (company_id, email, role, role_id)
  select m.company_id, m.email, m.role, m.role_id from jsonb_populate_recordset(null::public.ledgra_members, v.books) m
  join public.ledgra_companies c on c.id = m.company_id and c.workspace_id = v.workspace_id
  left join public.ledgra_roles r on r.id = m.role_id where m.role_id is null or r.id is not null
  on conflict (company_id, email) do nothing;
  -- Whoever corrects a day gives nothing of their own.
  update public.ledgra_members m set is_vouched = b.is_vouched from jsonb_populate_recordset(null::public.ledgra_members, v.books) b
  where m.company_id = b.company_id and m.user_id = v.user_id;
  insert into public.crewden_roles (workspace_id, user_id, sees_pay, handles_cases, created_by)
  select workspace_id, user_id, sees_pay, handles_cases, created_by from jsonb_populate_record(null::public.crewden_roles, v.appointment) r
  where user_id is not null on conflict (workspace_id, user_id) do nothing;
end $$;

create or replace function public.crewden_settle_access(p_employee_id uuid, p_keeps boolean) returns void
language plpgsql security definer set search_path = '' as $$
declare
  e public.crewden_employees := app.require_hr(p_employee_id);
  v_account constant uuid := coalesce(e.account_id, app.member_with(e.workspace_id, e.email));
  v_role constant text := (select role from public.workspace_members where workspace_id = e.workspace_id and user_id = v_account);
begin
  if e.employment_status <> all ('{terminated,resigned}') then
    raise exception '% still works here.', e.first_name using errcode = 'PT409';
  elsif app.role_rank(v_role) >= 3 and e.workspace_id <> all (app.my_workspaces('owner')) then
    raise exception 'Only an owner decides on the account of an admin.' using errcode = '42501';
  elsif e.account_id is null and e.workspace_id <> all (app.my_workspaces('admin')) then
    raise exception 'Only an admin can say whose account this is.' using errcode = '42501';
  end if;
  update public.crewden_employees set keeps_access = p_keeps, account_id = v_account where id = e.id returning * into e;
  if p_keeps then return;
  elsif app.role_rank(v_role) >= 3 then
    update public.workspace_members set role = 'guest' where workspace_id = e.workspace_id and user_id = v_account;
  else
    perform app.end_place(e);
  end if;
end $$;

select app.offer('public.crewden_settle_access(uuid,boolean)', 'authenticated');

create or replace function app.hand_reports_over(e public.crewden_employees) returns void language plpgsql security definer set search_path = '' as $$
declare v_is_below boolean;
begin
  if e.successor_id is null then return; end if;
  with recursive above (id) as (
    select e.successor_id union select p.manager_id from above a join public.crewden_employees p on p.id = a.id where p.manager_id is not null)
  select exists (select from above where id = e.id) into v_is_below;
  update public.crewden_employees set handed_over = (
    select coalesce(jsonb_object_agg(id, manager_id), '{}') from public.crewden_employees
    where manager_id = e.id or v_is_below and id = e.successor_id) where id = e.id;
  if v_is_below then update public.crewden_employees set manager_id = e.manager_id where id = e.successor_id; end if;
  update public.crewden_employees set manager_id = e.successor_id where manager_id = e.id and id <> e.successor_id;
end $$;

create or replace function app.take_reports_back(e public.crewden_employees) returns void language plpgsql security definer set search_path = '' as $$
begin
  if e.handed_over = '{}' then return; end if;
  update public.crewden_employees p set manager_id = (e.handed_over ->> p.id::text)::uuid
  where e.handed_over ? p.id::text and p.id <> e.successor_id and p.manager_id = e.successor_id;
  update public.crewden_employees p set manager_id = (e.handed_over ->> p.id::text)::uuid
  where e.handed_over ? p.id::text and p.id = e.successor_id and p.manager_id is not distinct from e.manager_id;
  update public.crewden_employees set handed_over = '{}' where id = e.id;
end $$;

create or replace function app.complete_people_record() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_completes constant jsonb := tg_argv[0];
  v_right constant text := tg_argv[1];
  v_new jsonb := to_jsonb(new);
  v_old constant jsonb := case when tg_op = 'UPDATE' then to_jsonb(old) else '{}' end;
  v_person constant uuid := (v_new ->> tg_argv[2])::uuid;
  v_is_asked constant boolean := auth.uid() is not null and (v_completes ? 'decided' or v_completes ? 'author');
  v_decides boolean := true;
  v record;
  v_set jsonb := '{}';
begin
  for v in select key, value from jsonb_each(v_completes -> 'names') loop
    if v_new -> v.key is distinct from v_old -> v.key and v_new ->> v.key is not null then
      select v_set || jsonb_build_object(v.value ->> 0, e.first_name || ' ' || e.last_name)
        || case when v.value ->> 1 is null then '{}'::jsonb else jsonb_build_object(v.value ->> 1, d.name) end into v_set
      from public.crewden_employees e left join public.crewden_departments d on d.id = e.department_id where e.id = (v_new ->> v.key)::uuid;
    end if;
  end loop;
  if v_new ? 'currency' and v_new ->> 'currency' is null then
    v_set := v_set || jsonb_build_object('currency', coalesce(app.pay_currency(v_person), app.people_currency(new.workspace_id)));
  end if;
  for v in select key, value #>> '{}' as value from jsonb_each(v_completes -> 'reference') loop
    v_set := v_set || jsonb_build_object(v.key, case tg_op when 'UPDATE' then v_old ->> v.key else app.next_people_reference(v.value) end);
  end loop;
  for v in select key from jsonb_array_elements_text(v_completes -> 'times') key loop
    if v_new ->> v.key is not null and v_new -> v.key is distinct from v_old -> v.key then
      v_set := v_set || jsonb_build_object(v.key, case when v.key like '%\_date' then to_jsonb(current_date) else to_jsonb(now()) end);
    end if;
  end loop;
  if v_new ? 'approved_by' and auth.uid() is not null then
    v_set := v_set || jsonb_build_object('approved_by', case when v_new ->> 'status' = 'approved' and v_old ->> 'status' is distinct from 'approved'
      then (select coalesce(display_name, email) from public.profiles where user_id = auth.uid()) else v_old ->> 'approved_by' end);
  end if;
  if v_is_asked then
    v_decides := new.workspace_id = any (case v_right when 'cases' then app.my_case_workspaces() else app.my_hr_workspaces() end)
      and (v_right = 'notices' or coalesce(v_person <> all (app.my_judged_people()), true));
    if not v_decides and v_completes ? 'decided' then
      select v_set || coalesce(jsonb_object_agg(key, case when tg_op = 'UPDATE' then v_old -> key when value = '"today"' then to_jsonb(current_date) else value end), '{}')
      into v_set from jsonb_each(v_completes -> 'decided');
    end if;
  end if;
  if v_completes ? 'author' then
    v_set := v_set || app.unname(new.id, v_new, v_old, v_completes ->> 'author', v_decides, v_right <> 'notices');
  end if;
  return case when v_set = '{}' then new else jsonb_populate_record(new, v_set) end;
end $$;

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
    'claims_expenses', exists (select from public.ledgra_companies where workspace_id = p_workspace_id and id = any (app.my_finance_companies('expenses.edit'))))
  where p_workspace_id = any (app.my_workplaces())
    or exists (select from public.crewden_employees where workspace_id = p_workspace_id and id = any ((select app.my_paper_people())::uuid[]))
$$;

select app.offer('public.crewden_me(uuid)', 'authenticated');

create or replace function app.salary_on(p_employee_id uuid, p_day date) returns public.crewden_salaries language sql stable security definer set search_path = '' as $$
  select s from public.crewden_salaries s where employee_id = p_employee_id
  order by from_day > p_day, case when from_day <= p_day then p_day - from_day else from_day - p_day end limit 1
$$;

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

create or replace function app.payroll_currency(p_country text) returns text language sql immutable set search_path = '' as $$
  select case upper(trim(p_country)) when 'US' then 'USD' when 'UNITED STATES' then 'USD' when 'IN' then 'INR' when 'INDIA' then 'INR'
    when 'UK' then 'GBP' when 'GB' then 'GBP' when 'UNITED KINGDOM' then 'GBP' when 'AE' then 'AED' when 'UNITED ARAB EMIRATES' then 'AED'
    when 'SA' then 'SAR' when 'SAUDI ARABIA' then 'SAR' end
$$;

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

create or replace function app.show_salary(p_employee_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.crewden_employees e set salary = s.salary, salary_currency = s.currency
  from (select (app.salary_on(id, app.people_day(workspace_id))).* from public.crewden_employees where id = p_employee_id) s
  where e.id = p_employee_id and (e.salary, e.salary_currency) is distinct from (s.salary, s.currency)
$$;

create or replace function app.keep_salary() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_today constant date := app.people_day(new.workspace_id);
begin
  if new.salary is not null and new.salary is distinct from (app.salary_on(new.id, v_today)).salary then
    perform app.note_salary(new, new.salary, case tg_op when 'INSERT' then coalesce(new.hire_date, v_today) else v_today end, null, new.salary_currency);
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
  if new.salary_after > 0 then perform app.note_salary(e, new.salary_after, new.effective_date, 'Transfer', new.currency); end if;
  if new.effective_date <= app.people_day(new.workspace_id) and new.applied_at is null then perform app.apply_transfer(new); end if;
  return null;
end $$;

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
set check_function_bodies = on;
-- End of the functions.

create trigger follow_employment after update of employment_status, keeps_access, successor_id on public.crewden_employees
  for each row execute function app.follow_employment();

-- What people were shown is what they earn.
update public.crewden_salaries set currency = app.pay_currency(employee_id);
alter table public.crewden_salaries alter column currency set not null;
update public.crewden_employees set salary_currency = app.pay_currency(id) where salary is not null;
update public.crewden_employees set first_name = trim(first_name), last_name = trim(last_name)
where first_name <> trim(first_name) or last_name <> trim(last_name);

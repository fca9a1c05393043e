-- When people work here, and what follows from it.

-- The last day of somebody who leaves, however it is recorded. Pay and vesting end with it; until then they work here.
-- A day that was mistyped can be put right, also when it has passed meanwhile.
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

-- p_keeps_access leaves their account as it is, as for a founder who stays an investor. Whoever reports to them goes to
-- p_successor_id after that day, and not before, since nobody else knows of it until then.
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

-- After a last day, accounts and reports follow; where it is corrected or taken back, both return. Whoever comes back on a later
-- day begins anew. Equity hears of the same days from `app.tell_equity_of_people`, and payroll reads them.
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

-- Makes a member whose time here is over a guest, and keeps what they had. Of an admin, an owner decides; and an admin, where
-- only an address says whose account it is.
create or replace function app.end_place(e public.crewden_employees) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_account constant uuid := coalesce(e.account_id, app.member_with(e.workspace_id, e.email));
  v_role constant text := (select role from public.workspace_members where workspace_id = e.workspace_id and user_id = v_account);
begin
  -- Whoever looks after the whole system can set a colleague's password, whatever is closed to them here.
  if exists (select from public.user_roles where user_id = v_account and role = 'super_admin') then
    perform app.tell_person(e.workspace_id, array(
      select m.user_id from public.workspace_members m
      where m.workspace_id = e.workspace_id and m.user_id <> v_account
        and (m.role = 'owner' or exists (select from public.user_roles r where r.user_id = m.user_id and r.role = 'super_admin'))),
      format('%s %s has left, and still administers this whole system', e.first_name, e.last_name), 'Another administrator ends that in Wardel', 'person/' || e.id);
  end if;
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
  perform app.tell_admins(e, format('%s %s has left, and is now a guest here', e.first_name, e.last_name),
    format('They were %s. If that is wrong, their account can be opened again', case when v_role = 'viewer' then 'a viewer' else 'an ' || v_role end));
end $$;

-- HR closes and opens accounts with a day that it enters. Those who give out roles hear of it.
create or replace function app.tell_admins(e public.crewden_employees, p_title text, p_detail text) returns void
language sql security definer set search_path = '' as $$
  select app.tell_person(e.workspace_id, array(
    select user_id from public.workspace_members
    where workspace_id = e.workspace_id and app.role_rank(role) >= 3 and user_id is distinct from auth.uid()), p_title, p_detail, 'person/' || e.id)
$$;

-- Whoever is given another role after they left has that one, whatever HR corrects later.
create or replace function app.forget_place() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from app.ended_places where workspace_id = new.workspace_id and user_id = new.user_id;
  return null;
end $$;

create or replace function app.give_place_back(e public.crewden_employees) returns void language plpgsql security definer set search_path = '' as $$
declare v app.ended_places;
begin
  delete from app.ended_places where workspace_id = e.workspace_id and user_id = e.account_id returning * into v;
  update public.workspace_members set role = v.role where workspace_id = v.workspace_id and user_id = v.user_id and role = 'guest';
  if not found then return; end if;
  perform app.tell_admins(e, format('%s %s is %s here again', e.first_name, e.last_name, case when v.role = 'viewer' then 'a viewer' else 'an ' || v.role end),
    'HR has taken back their last day, or left their account open');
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

-- Settles what becomes of the account of somebody who has left. Owners decide on admins.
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

-- Whoever reported to somebody who has left reports to who takes over. Where that is one of them, or works below them, they take
-- the place in the chart, too. What stood there before is kept in `handed_over`.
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

-- Those who were given another manager since keep that one.
create or replace function app.take_reports_back(e public.crewden_employees) returns void language plpgsql security definer set search_path = '' as $$
begin
  if e.handed_over = '{}' then return; end if;
  update public.crewden_employees p set manager_id = (e.handed_over ->> p.id::text)::uuid
  where e.handed_over ? p.id::text and p.id <> e.successor_id and p.manager_id = e.successor_id;
  update public.crewden_employees p set manager_id = (e.handed_over ->> p.id::text)::uuid
  where e.handed_over ? p.id::text and p.id = e.successor_id and p.manager_id is not distinct from e.manager_id;
  update public.crewden_employees set handed_over = '{}' where id = e.id;
end $$;

-- Takes a leaving back, also once its day has passed, or has somebody return to their old record on a day. Then the time that
-- ended is kept: pay, options and letters of those days go by it.
create or replace function public.crewden_return(p_employee_id uuid, p_first_day date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare e constant public.crewden_employees := app.require_hr(p_employee_id);
begin
  if p_first_day is null then
    update public.crewden_employees set termination_date = null, leaves_as = null,
      employment_status = case when employment_status = any ('{terminated,resigned}') then 'active' else employment_status end where id = e.id;
    return;
  elsif e.employment_status <> all ('{terminated,resigned}') then
    raise exception '% still works here.', e.first_name using errcode = 'PT409';
  elsif p_first_day <= e.termination_date then
    raise exception 'Say on which day they return: after their last one.' using errcode = '23514';
  end if;
  insert into public.crewden_employments (workspace_id, employee_id, first_day, last_day, left_as)
  values (e.workspace_id, e.id, e.hire_date, coalesce(e.termination_date, p_first_day - 1), e.employment_status);
  update public.crewden_employees set employment_status = 'active', leaves_as = null, termination_date = null, hire_date = p_first_day where id = e.id;
end $$;
select app.offer('public.crewden_return(uuid,date)', 'authenticated');

-- Takes a return back: the time before goes on to be their last one.
create or replace function public.crewden_take_return_back(p_employee_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  e constant public.crewden_employees := app.require_hr(p_employee_id);
  v public.crewden_employments;
begin
  if e.employment_status = any ('{terminated,resigned}') then
    raise exception '% has left since. Take that back first.', e.first_name using errcode = 'PT409';
  end if;
  delete from public.crewden_employments
  where id = (select id from public.crewden_employments where employee_id = e.id order by last_day desc limit 1) returning * into v;
  if v.id is null then raise exception '% hasn''t worked here before.', e.first_name using errcode = 'PT409'; end if;
  update public.crewden_employees set hire_date = v.first_day, termination_date = v.last_day, leaves_as = v.left_as, employment_status = v.left_as
  where id = e.id;
end $$;
select app.offer('public.crewden_take_return_back(uuid)', 'authenticated');

-- Puts the days of an earlier time here right. Pay and options of that time follow.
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

-- The last day of the time here in which a day lies, or of the nearest one; null while that time goes on.
create or replace function app.last_day_here(p_employee_id uuid, p_day date) returns date language sql stable security definer set search_path = '' as $$
  select last_day from (
    select last_day from public.crewden_employments where employee_id = p_employee_id
    union all
    select case when leaves_as is not null or employment_status = any ('{terminated,resigned}') then termination_date end
    from public.crewden_employees where id = p_employee_id) t
  order by coalesce(last_day < p_day, false), abs(coalesce(last_day, '2999-12-31') - p_day) limit 1
$$;

-- A first day comes after the earlier times here.
create or replace function app.keep_times_apart() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.crewden_employments where employee_id = new.id and last_day >= new.hire_date) then
    raise exception '% worked here until a later day than that.', new.first_name using errcode = '23514';
  end if;
  return new;
end $$;

-- A separation with a last working date is a leaving. Without it, or deleted before that day, it is none.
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
    if new.last_working_date < (select hire_date from public.crewden_employees where id = new.employee_id) then
      raise exception 'The last day comes after the first one.' using errcode = '23514';
    end if;
    perform app.let_go(new.employee_id, new.last_working_date,
      case when new.separation_type = any ('{resignation,retirement,mutual}') then 'resigned' else 'terminated' end);
  end if;
  return null;
end $$;


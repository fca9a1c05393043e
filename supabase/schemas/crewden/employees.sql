-- Someone who joins may deserve a grant; the options of someone who leaves have a last day. Equity knows of it as soon as
-- HR does, and vesting ends with that day by itself.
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
      and company_id in (select id from public.sharewick_companies where workspace_id = new.workspace_id)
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
      where shareholder_id = new.sharewick_shareholder_id and archived_at is null
      and company_id in (select id from public.sharewick_companies where workspace_id = new.workspace_id) and termination_date = old.termination_date;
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

-- Most people who join hold no shares yet. Once they are linked, their open events know it.
create or replace function app.link_people_events() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.sharewick_crewden_sync_events e set
    shareholder_id = h.id,
    company_id = coalesce(h.company_id, e.company_id),
    payload = e.payload || jsonb_build_object('shareholder_name', h.name)
  from (select new.sharewick_shareholder_id as id) l
  left join (public.sharewick_shareholders h
    join public.sharewick_companies c on c.id = h.company_id and c.workspace_id = new.workspace_id) on h.id = l.id
  where e.employee_id = new.id and e.status = 'pending';
  return new;
end $$;

-- Who may write what of a person. Equity ties people to their shares, HR does the rest, but not about themselves.
create or replace function app.guard_people() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_old constant jsonb := case when tg_op = 'UPDATE' then to_jsonb(old) else '{}' end;
  v_changed constant text[] := array(
    select key from jsonb_each(to_jsonb(new)) n where n.value is distinct from coalesce(v_old -> n.key, 'null') and key <> 'updated_at');
  v_pays constant boolean := new.workspace_id = any (app.my_pay_workspaces('payroll.edit'));
  v_is_admin constant boolean := new.workspace_id = any (app.my_workspaces('admin'));
begin
  if new.workspace_id <> all (app.my_hr_workspaces()) and not v_changed <@ '{sharewick_shareholder_id,salary}' then
    raise exception 'People are looked after by HR.' using errcode = '42501';
  elsif 'salary' = any (v_changed) and not v_pays then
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
  elsif 'leaves_as' = any (v_changed) then
    raise exception 'Use "Last day" for whoever leaves.' using errcode = '42501';
  end if;
  return new;
end $$;

-- Managers and departments are those of the same workspace, and nobody is above themselves, since whoever is in such a circle
-- would be missing from the chart.
create or replace function app.keep_people_apart() returns trigger language plpgsql security definer set search_path = '' as $$
begin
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

-- One person, one record: payroll would know them twice. The list is read once for all who come, as suits their number.
create or replace function app.keep_addresses_apart() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_address text;
begin
  perform pg_advisory_xact_lock(hashtextextended('people ' || id, 0)) from (select distinct workspace_id as id from changed order by 1) w;
  execute format('select trim(n.email) from %s n join public.crewden_employees e
    on e.workspace_id = n.workspace_id and lower(trim(e.email)) = lower(trim(n.email)) and e.id <> n.id where trim(n.email) <> %L limit 1',
    case tg_op when 'INSERT' then 'changed'
      else '(select n.* from changed n join former o using (id) where lower(trim(n.email)) is distinct from lower(trim(o.email)))' end, '') into v_address;
  if v_address is not null then
    raise exception 'Somebody with the address % is here already.', v_address using errcode = '23505';
  end if;
  return null;
end $$;

-- Payroll may have known somebody before HR did. From here on it is one person, whatever becomes of their address.
create or replace function app.tie_payroll() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_employees e set crewden_id = known.person
  from (
    select distinct on (e.company_id, a.id) e.id, a.id as person
    from added a join public.ledgra_companies c on c.workspace_id = a.workspace_id
    join public.ledgra_employees e on e.company_id = c.id and e.crewden_id is null and lower(trim(e.email)) = lower(trim(a.email))
    where trim(a.email) <> '' order by e.company_id, a.id, e.created_at, e.id
  ) known where e.id = known.id;
  perform app.plan_people_day(workspace_id) from (select distinct workspace_id from added) w;
  return null;
end $$;

create or replace function app.require_hr(p_employee_id uuid) returns public.crewden_employees
language plpgsql security definer set search_path = '' as $$
declare e public.crewden_employees;
begin
  select * into e from public.crewden_employees where id = p_employee_id and workspace_id = any (app.my_hr_workspaces()) for update;
  if e.id is null then raise exception 'This person is not here, or not yours to change.' using errcode = '42501'; end if;
  if e.id = any (app.my_judged_people()) then
    raise exception 'This is your own record. Somebody else in HR changes it.' using errcode = '42501';
  end if;
  return e;
end $$;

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

-- Adds somebody. Of an applicant, the record knows where they came from, and their position is filled in the same step.
-- Whoever worked here before, by their address, returns to their old record.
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

-- Everyone here, as colleagues look them up. HR also sees who left, and when; a guest who has left finds themselves.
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

-- One person with all that HR keeps; of themselves, people read all but the notes on them, and a last day that is still to come.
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

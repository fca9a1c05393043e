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
  if tg_op = 'UPDATE' and old.sharewick_shareholder_id is distinct from new.sharewick_shareholder_id then
    -- Somebody else's, as it turns out: it vests on.
    update public.sharewick_option_grants set termination_date = null, hr_last_day = null
    where shareholder_id = old.sharewick_shareholder_id and termination_date = hr_last_day
      and company_id in (select id from public.sharewick_companies where workspace_id = new.workspace_id)
      and app.service_ends(shareholder_id, grant_date) is null;
  end if;
  -- Each grant looks up its last day anew. Most people hold nothing.
  if new.sharewick_shareholder_id is not null then
    update public.sharewick_option_grants g set shareholder_id = g.shareholder_id
    from public.sharewick_shareholders h, public.sharewick_companies c
    where h.id = g.shareholder_id and c.id = g.company_id and c.workspace_id = new.workspace_id and g.archived_at is null
      and (h.id = new.sharewick_shareholder_id or lower(trim(h.email)) = (
        select lower(trim(email)) from public.sharewick_shareholders where id = new.sharewick_shareholder_id and trim(email) <> ''))
      and app.service_ends(h.id, g.grant_date) is distinct from coalesce(g.hr_last_day, 'infinity');
  end if;
  if v_leaves and v_left then
    update public.sharewick_crewden_sync_events set payload = payload || jsonb_build_object('termination_date', v_last_day)
    where employee_id = new.id and workspace_id = new.workspace_id and status = 'pending' and event_type = 'termination_pte';
    return new;
  elsif tg_op = 'INSERT' and (v_leaves or new.hire_date < current_date - 90) then
    -- Whoever has been here for years is no news.
    return new;
  elsif tg_op = 'UPDATE' and not v_leaves and not v_left then
    return new;
  elsif v_left then
    -- They stay after all, or are back.
    update public.sharewick_crewden_sync_events set status = 'dismissed', resolved_at = now()
    where employee_id = new.id and workspace_id = new.workspace_id and status = 'pending' and event_type = 'termination_pte';
    if old.employment_status <> all (v_gone) or new.hire_date is not distinct from old.hire_date then return new; end if;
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
  where e.employee_id = new.id and e.workspace_id = new.workspace_id and e.status = 'pending';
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

-- Managers and departments are those of the same workspace, and nobody is above themselves, since whoever is in such a circle
-- would be missing from the chart.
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

-- Adds somebody. Of an applicant, the record knows where they came from, and their position is filled in the same step.
-- Whoever worked here before, by their address, returns to their old record.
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

-- Everyone here, as colleagues look them up. HR also sees who left, and when; a guest who has left finds themselves. Whoever
-- starts later is known to HR, payroll and equity until then, as a last day is: they may be somebody's successor.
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

-- One person with all that HR keeps; of themselves, people read all but the notes on them, and a last day that is still to come.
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

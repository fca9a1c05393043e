-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
  return to_jsonb(e) - v_hidden;
end $$;

select app.offer('public.crewden_person(uuid)', 'authenticated');

create or replace function app.refuse_double_booking() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_new constant jsonb := to_jsonb(new);
  v_place constant text := app.name_key(coalesce(v_new ->> 'room_name', v_new ->> 'amenity_name', v_new ->> 'space_name', v_new ->> 'desk_name'));
  v_day constant date := coalesce(v_new ->> 'booking_date', v_new ->> 'reservation_date')::date;
  v_from constant timestamp := case when tg_table_name = 'crewden_room_bookings' then (v_new ->> 'start_time')::timestamp else v_day + coalesce((v_new ->> 'start_time')::time, '0:00') end;
  v_until constant timestamp := case when tg_table_name = 'crewden_room_bookings' then (v_new ->> 'end_time')::timestamp else v_day + coalesce((v_new ->> 'end_time')::time, '24:00') end;
  v_taken text;
begin
  if v_until < v_from then raise exception 'This ends before it begins.' using errcode = '23514'; end if;
  if coalesce(v_place, '') = '' or v_from is null or v_new ->> 'status' = any ('{cancelled,no_show}') then return new; end if;
  if v_until <= v_from then raise exception 'This ends before it begins.' using errcode = '23514'; end if;
  perform pg_advisory_xact_lock(hashtextextended(new.workspace_id || v_place, 0));
  select title into v_taken from (
    select id, app.name_key(room_name) as place, start_time as from_time, end_time as until_time, booking_title as title from public.crewden_room_bookings where workspace_id = new.workspace_id
    union all
    select id, app.name_key(amenity_name), booking_date + start_time, booking_date + end_time, coalesce(purpose, amenity_name) from public.crewden_amenity_bookings
    where workspace_id = new.workspace_id and status <> all ('{cancelled,no_show}')
    union all
    select id, app.name_key(space_name), reservation_date + coalesce(start_time, '0:00'), reservation_date + coalesce(end_time, '24:00'), reservation_title
    from public.crewden_workspace_reservations where workspace_id = new.workspace_id
    union all
    select id, app.name_key(desk_name), booking_date + time '0:00', booking_date + time '24:00', booking_title
    from public.crewden_desk_hoteling where workspace_id = new.workspace_id
  ) b where b.place = v_place and b.id <> new.id and b.from_time < v_until and b.until_time > v_from limit 1;
  if v_taken is not null then
    raise exception 'This is taken at that time already: %.', v_taken using errcode = '23505';
  end if;
  return new;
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
  if new.salary_after > 0 then perform app.note_salary(e, new.salary_after, new.effective_date, 'Transfer'); end if;
  if new.effective_date <= app.people_day(new.workspace_id) and new.applied_at is null then perform app.apply_transfer(new); end if;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

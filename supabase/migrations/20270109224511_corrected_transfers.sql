-- What a transfer changed, so that it can be put right.
create table app.transfer_traces (
  transfer_id uuid primary key,
  was jsonb,
  is_now jsonb,
  salary jsonb
);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.follow_transfer() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.people_day(coalesce(new.workspace_id, old.workspace_id));
  v_is_same_pay constant boolean := tg_op = 'UPDATE'
    and (new.employee_id, new.effective_date, new.salary_after, new.currency) is not distinct from (old.employee_id, old.effective_date, old.salary_after, old.currency);
  v_is_followed boolean := true;
  e public.crewden_employees;
begin
  if v_is_same_pay and (new.to_position, new.to_department) is not distinct from (old.to_position, old.to_department) then return null; end if;
  if tg_op = 'UPDATE' or tg_op = 'DELETE'
    and coalesce((old.applied_at at time zone app.workspace_zone(old.workspace_id))::date >= v_today, true) then
    if not v_is_same_pay then perform app.take_transfer_pay_back(old); end if;
    v_is_followed := old.applied_at is null or app.take_transfer_back(old);
  end if;
  if tg_op = 'DELETE' then
    delete from app.transfer_traces where transfer_id = old.id;
    return null;
  end if;
  select * into e from public.crewden_employees where id = new.employee_id;
  if e.id is null then return null; end if;
  if new.salary_after > 0 and not v_is_same_pay then
    insert into app.transfer_traces as t (transfer_id, salary)
    values (new.id, (select to_jsonb(s) from public.crewden_salaries s where employee_id = e.id and from_day = new.effective_date))
    on conflict (transfer_id) do update set salary = excluded.salary;
    perform app.note_salary(e, new.salary_after, new.effective_date, 'Transfer', new.currency);
  end if;
  if not v_is_followed and new.employee_id is not distinct from old.employee_id then return null; end if;
  if new.effective_date <= v_today then
    perform app.apply_transfer(new);
  elsif new.applied_at is not null then
    update public.crewden_transfers set applied_at = null where id = new.id;
  end if;
  return null;
end $$;

create or replace function app.apply_transfer(t public.crewden_transfers) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_was public.crewden_employees;
  v_is public.crewden_employees;
begin
  select * into v_was from public.crewden_employees where id = t.employee_id for update;
  update public.crewden_employees e set job_title = coalesce(t.to_position, e.job_title),
    department_id = coalesce((select id from public.crewden_departments where workspace_id = t.workspace_id and app.name_key(name) = app.name_key(t.to_department) limit 1), e.department_id)
  where e.id = t.employee_id returning * into v_is;
  insert into app.transfer_traces (transfer_id, was, is_now)
  values (t.id, jsonb_build_array(v_was.job_title, v_was.department_id), jsonb_build_array(v_is.job_title, v_is.department_id))
  on conflict (transfer_id) do update set was = excluded.was, is_now = excluded.is_now;
  update public.crewden_transfers set applied_at = coalesce(applied_at, now()) where id = t.id;
end $$;

create or replace function app.take_transfer_back(t public.crewden_transfers) returns boolean language plpgsql security definer set search_path = '' as $$
begin
  update public.crewden_employees e set job_title = v.was ->> 0,
    department_id = (select id from public.crewden_departments where id = (v.was ->> 1)::uuid)
  from app.transfer_traces v
  where v.transfer_id = t.id and e.id = t.employee_id and v.is_now = jsonb_build_array(e.job_title, e.department_id);
  return found;
end $$;

create or replace function app.take_transfer_pay_back(t public.crewden_transfers) returns void language plpgsql security definer set search_path = '' as $$
begin
  delete from public.crewden_salaries
  where employee_id = t.employee_id and from_day = t.effective_date and salary = t.salary_after and reason = 'Transfer';
  if found then
    insert into public.crewden_salaries
    select s.* from app.transfer_traces v cross join jsonb_populate_record(null::public.crewden_salaries, v.salary) s
    -- They may go themselves, or the whole workspace.
    join public.crewden_employees e on e.id = s.employee_id join public.workspaces w on w.id = e.workspace_id
    where v.transfer_id = t.id and s.employee_id = t.employee_id and s.from_day = t.effective_date;
  end if;
  perform app.show_salary(t.employee_id);
end $$;

create or replace function app.rename_in_transfers() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.crewden_transfers set to_department = new.name
  where workspace_id = new.workspace_id and applied_at is null and app.name_key(to_department) = app.name_key(old.name);
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

drop trigger follow_transfer on public.crewden_transfers;
create trigger follow_transfer after insert or delete or update of employee_id, effective_date, salary_after, currency, to_position, to_department
  on public.crewden_transfers for each row execute function app.follow_transfer();
create trigger rename_in_transfers after update of name on public.crewden_departments
  for each row when (new.name <> old.name) execute function app.rename_in_transfers();

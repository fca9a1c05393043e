-- Salaries, last days and transfers begin and end with the workspace's day.
create or replace function app.people_day(p_workspace_id uuid) returns date language sql stable security definer set search_path = '' as $$
  select (now() at time zone coalesce((select timezone from public.workspaces where id = p_workspace_id), 'UTC'))::date
$$;

create or replace function app.plan_people_day(p_workspace_id uuid) returns void language sql security definer set search_path = '' as $$
  -- Named after the moment: where the workspace moves westwards, the same day comes again.
  select public.schedule_work('crewden-daily', jsonb_build_object('workspace_id', id, 'day', day), due, format('%s %s', id, extract(epoch from due)::bigint))
  from (select id, timezone, app.people_day(id) + 1 as day from public.workspaces where id = p_workspace_id) w
  cross join lateral (select day::timestamp at time zone timezone as due) d
$$;

create or replace function app.tell_person(p_workspace_id uuid, p_users uuid[], p_title text, p_detail text, p_place text) returns void
language sql security definer set search_path = '' as $$
  insert into public.crewden_notifications (workspace_id, user_id, title, detail, place)
  select distinct p_workspace_id, id, p_title, p_detail, p_place from unnest(p_users) id where id is not null
$$;

create or replace function app.hr_of(p_workspace_id uuid) returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(user_id), '{}') from (
    select user_id from public.workspace_members where workspace_id = p_workspace_id and app.role_rank(role) >= 3
    union select user_id from public.crewden_roles where workspace_id = p_workspace_id) u
$$;

-- Whose record this is.
create or replace function app.account_of(p_employee_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select account_id from public.crewden_employees where id = p_employee_id
$$;

-- What expires, by table: the day, what it is called, and where it stands in the app.
create or replace function app.people_papers(p_workspace_id uuid) returns table (employee_id uuid, what text, day date, place text)
language sql stable security definer set search_path = '' as $$
  select employee_id, title, expiry_date, 'papers/complianceRecords' from public.crewden_compliance where workspace_id = p_workspace_id
  union all select employee_id, certification_name, expiry_date, 'training/certifications' from public.crewden_certifications where workspace_id = p_workspace_id
  union all select employee_id, license_name, expiry_date, 'papers/licences' from public.crewden_employee_licenses where workspace_id = p_workspace_id
  union all select employee_id, replace(document_type, '_', ' ') || ' ' || document_number, expiry_date, 'papers/visas' from public.crewden_visas where workspace_id = p_workspace_id
  union all select employee_id, 'ID card ' || card_number, expiry_date, 'papers/idCards' from public.crewden_id_cards where workspace_id = p_workspace_id and is_active
  union all select employee_id, title, end_date, 'contracts/contracts' from public.crewden_contracts where workspace_id = p_workspace_id
$$;

-- Once a day: what was decided for today begins, and whoever holds something that ends is told 30 days, a week and a day before.
-- A machine that was off is late: it makes up for the days since the one that was planned. Where thousands get a raise, it says
-- that there is more to do, and is called again: others have their turn in between.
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

-- HR hears of what people ask for. What it enters itself is no news.
create or replace function app.tell_request() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_new constant jsonb := to_jsonb(new);
begin
  if (v_new ->> tg_argv[0])::uuid = any (app.my_people()) then
    perform app.tell_person(new.workspace_id, array_remove(app.hr_of(new.workspace_id), auth.uid()), format('%s: %s asks', tg_argv[1],
      (select first_name || ' ' || last_name from public.crewden_employees where id = (v_new ->> tg_argv[0])::uuid)), v_new ->> tg_argv[2], tg_argv[3]);
  end if;
  return null;
end $$;

-- Whoever handles cases hears of a new one. Where nobody does, admins are asked to appoint somebody, and read nothing of it.
create or replace function app.tell_handlers(p_workspace_id uuid, p_title text, p_detail text, p_place text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_handlers constant uuid[] := array(
    select user_id from public.crewden_roles where workspace_id = p_workspace_id and handles_cases and user_id is distinct from auth.uid());
begin
  if v_handlers <> '{}' then
    perform app.tell_person(p_workspace_id, v_handlers, p_title, p_detail, p_place);
  else
    perform app.tell_person(p_workspace_id, array(
      select user_id from public.workspace_members where workspace_id = p_workspace_id and app.role_rank(role) >= 3),
      'A complaint waits, and nobody handles cases here', 'Appoint somebody who may read it', 'team');
  end if;
end $$;

-- A case without a name waits for the daily round: the hour of a notice would betray who wrote it.
create or replace function app.tell_case() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_new constant jsonb := to_jsonb(new);
  v_name constant text := (select first_name || ' ' || last_name from public.crewden_employees where id = (v_new ->> tg_argv[0])::uuid);
begin
  if (v_new ->> 'is_anonymous')::boolean then
    insert into app.untold_cases (workspace_id, what, place) values (new.workspace_id, tg_argv[1], tg_argv[3]);
  else
    perform app.tell_handlers(new.workspace_id, tg_argv[1] || coalesce(' from ' || v_name, ''), v_new ->> tg_argv[2], tg_argv[3]);
  end if;
  return null;
end $$;

-- Whoever is given something by HR hears of it once it is theirs to read, and whoever is to write something, that it is asked of them.
create or replace function app.tell_given() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_new constant jsonb := to_jsonb(new);
  v_was constant text := case when tg_op = 'UPDATE' then to_jsonb(old) ->> 'status' end;
  v_reviewer constant text := case when tg_op = 'UPDATE' then to_jsonb(old) ->> 'reviewer_id' end;
begin
  if new.status = tg_argv[0] and v_was is distinct from new.status then
    perform app.tell_person(new.workspace_id, array_remove(array[app.account_of(new.employee_id)], auth.uid()), tg_argv[1], v_new ->> tg_argv[2], tg_argv[3]);
  end if;
  if v_new ->> 'reviewer_id' is distinct from v_reviewer and new.status <> tg_argv[0] then
    perform app.tell_person(new.workspace_id, array_remove(array[app.account_of((v_new ->> 'reviewer_id')::uuid)], auth.uid()), 'A review is yours to write',
      (select first_name || ' ' || last_name from public.crewden_employees where id = new.employee_id), tg_argv[3]);
  end if;
  return null;
end $$;

-- Whoever asked for something hears what was decided.
create or replace function app.tell_decision() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_new constant jsonb := to_jsonb(new);
begin
  perform app.tell_person(new.workspace_id, array_remove(array[app.account_of((v_new ->> tg_argv[0])::uuid)], auth.uid()),
    format('%s: %s', tg_argv[1], replace(new.status, '_', ' ')), v_new ->> tg_argv[2], tg_argv[3]);
  return null;
end $$;

-- Whoever leaves the workspace leaves HR, and doesn't come back to it by being invited again.
delete from public.crewden_roles r where not exists (
  select from public.workspace_members m where m.workspace_id = r.workspace_id and m.user_id = r.user_id);
alter table public.crewden_roles add foreign key (workspace_id, user_id) references public.workspace_members (workspace_id, user_id) on delete cascade;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.unname(uuid,jsonb,jsonb,text);

create or replace function app.tell_equity_of_people() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_gone constant text[] := array['terminated', 'resigned'];
  v_leaves constant boolean := new.employment_status = any (v_gone) or new.leaves_as is not null;
  v_left constant boolean := tg_op = 'UPDATE' and (old.employment_status = any (v_gone) or old.leaves_as is not null);
  v_last_day constant date := case when v_leaves then coalesce(new.termination_date, current_date) end;
  v_holder public.sharewick_shareholders;
  v_company uuid;
begin
  if v_leaves and tg_op = 'UPDATE' and new.sharewick_shareholder_id is not null then
    update public.sharewick_option_grants set termination_date = v_last_day
    where shareholder_id = new.sharewick_shareholder_id and archived_at is null
      and company_id in (select id from public.sharewick_companies where workspace_id = new.workspace_id)
      -- What ended when they left for the first time stays ended.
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
  -- Accounts belong to addresses: under a colleague's, someone would pass for them.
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

create or replace function app.follow_separation() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.last_working_date is not null and new.employee_id is not null
    and (tg_op = 'INSERT' or new.last_working_date is distinct from old.last_working_date) then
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
  if e.workspace_id <> all (app.my_hr_workspaces()) or p_id = any (app.my_judged_people()) then v_hidden := '{notes,account_id,leaves_as}'; end if;
  if not v_is_own and e.workspace_id <> all (app.my_pay_workspaces('payroll.view')) then v_hidden := v_hidden || '{salary}'; end if;
  -- Until their last day has come, people hear of it from others than a database.
  if v_hidden @> '{leaves_as}' and e.leaves_as is not null and e.termination_date >= current_date then v_hidden := v_hidden || '{termination_date}'; end if;
  return to_jsonb(e) - v_hidden;
end $$;

select app.offer('public.crewden_person(uuid)', 'authenticated');

create or replace function app.protect_people(
  p_table regclass, p_right text, p_people text[], p_completes jsonb default '{}', p_seen text default 'true', p_others text[] default '{}'
) returns void language plpgsql set search_path = '' as $$
declare v_column text;
begin
  perform app.lock_table(p_table);
  perform app.keep_in_workspace(p_table);
  perform app.keep_amounts_finite(p_table);
  perform app.keep_days_of_our_time(p_table);
  execute format('alter table %s add foreign key (workspace_id) references public.workspaces (id) on delete cascade', p_table);
  execute format('create index on %s (workspace_id, created_at desc, id)', p_table);
  -- People of the same workspace only. A record outlives whoever it names.
  foreach v_column in array p_people || p_others loop
    execute format('alter table %1$s add foreign key (%2$I, workspace_id) references public.crewden_employees (id, workspace_id) on delete set null (%2$I)',
      p_table, v_column);
    execute format('create index on %s (%I, created_at desc) where %2$I is not null', p_table, v_column);
  end loop;
  perform app.complete_people(p_table, p_completes, p_right, p_people[1]);
  insert into app.people_kinds select relname, p_right, p_people, p_seen from pg_class where oid = p_table;
  perform app.rule_people(p_table, p_completes ? 'author');
end $$;

create or replace function app.complete_people(p_table regclass, p_completes jsonb, p_right text, p_person text) returns void
language plpgsql set search_path = '' as $$
declare v_is_unnamed constant boolean := p_completes ? 'author';
begin
  execute format('drop trigger if exists complete on %s', p_table);
  execute format('drop trigger if exists touch on %s', p_table);
  execute format('create trigger complete before insert or update on %s for each row %s execute function app.complete_people_record(%L, %L, %L)',
    p_table, case when v_is_unnamed then 'when (pg_trigger_depth() = 0)' end, p_completes, p_right, p_person);
  if v_is_unnamed then
    execute format('alter table %s add column if not exists place double precision not null default random()', p_table);
    execute format('create index if not exists %I on %s (place)', (select relname || '_place' from pg_class where oid = p_table), p_table);
    -- Column by column, so that nobody compares in which transaction a record was written.
    perform app.hide_columns(p_table, '');
    execute format('create or replace trigger mix after insert on %s referencing new table as added for each statement execute function app.mix_records()', p_table);
  else
    perform app.touches(p_table);
  end if;
end $$;

create or replace function app.rule_people(p_table regclass, p_is_unnamed boolean) returns void language plpgsql set search_path = '' as $$
declare
  k constant app.people_kinds := (select k from app.people_kinds k join pg_class on relname = k.name where oid = p_table);
  v_here constant text := 'workspace_id = any ((select app.my_workspaces())::uuid[])';
  v_hr constant text := format('workspace_id = any ((select %s)::uuid[])', case
    when k.owner_right = any ('{cases,private}') then 'app.my_case_workspaces()' when k.owner_right = 'pay' then 'app.my_pay_workspaces(''payroll.edit'')'
    else 'app.my_hr_workspaces()' end);
  v_first constant text := k.people[1];
  -- Without a person in it, a record is about nobody.
  v_mine constant text := coalesce((select string_agg(format('%I = any ((select app.my_people())::uuid[])', c), ' or ') from unnest(k.people) c), 'false');
  v_own constant text := case when v_first is null then 'false' else format('%I = any ((select app.my_people())::uuid[])', v_first) end;
  -- What is for everybody judges nobody.
  v_decides constant text := v_hr || case when v_first is null or k.owner_right = any ('{shared,notices}') then ''
    else format(' and coalesce(%I <> all ((select app.my_judged_people())::uuid[]), true)', v_first) end;
  v_read text;
  v_add text;
  v_change text;
begin
  v_read := case k.owner_right
    when 'shared' then v_here when 'booked' then v_here
    when 'notices' then format('%s and status = ''published'' or %s', v_here, v_hr)
    when 'hr' then v_decides
    when 'cases' then format('%s or created_by = (select auth.uid()) and %s', v_decides, v_here)
    when 'pay' then format('workspace_id = any ((select app.my_pay_workspaces(''payroll.view''))::uuid[]) or %s', v_mine)
    else format('%s or (%s) and %s', v_decides, v_mine, k.seen) end;
  v_add := case
    when k.owner_right = any ('{booked,own,private,asked,cases}') then format('%s or %s', v_decides, v_own)
    when k.owner_right = 'given' then format('%s or %I = any ((select app.my_people())::uuid[])', v_decides, k.people[2])
    else v_decides end;
  if p_is_unnamed then
    v_read := format('%s or is_anonymous and %s and app.wrote_unnamed(id)', v_read, v_here);
    v_add := v_add || ' or is_anonymous and app.wrote_unnamed(id)';
  end if;
  v_change := case
    when k.owner_right = any ('{booked,own,private}') then format('%s or %s', v_decides, v_own)
    when k.owner_right = 'asked' then format('%s or %s and status = %s', v_decides, v_own, (
      select column_default from information_schema.columns where table_schema = 'public' and table_name = k.name and column_name = 'status'))
    else v_decides end;
  execute format('drop policy if exists read on %s', p_table);
  execute format('drop policy if exists add on %s', p_table);
  execute format('drop policy if exists change on %s', p_table);
  execute format('drop policy if exists remove on %s', p_table);
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, v_read);
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, v_add);
  execute format('create policy change on %s for update to authenticated using (%s)', p_table, v_change);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, v_change);
end $$;

create or replace function public.crewden_records_of(p_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_workspace constant uuid := (select workspace_id from public.crewden_employees where id = p_id);
  v_is_own constant boolean := p_id = any (app.my_people());
  v_is_judged constant boolean := p_id = any (app.my_judged_people());
  v_open constant text[] := array(
    select unnest('{held,own,asked,given,booked,shared,hr}'::text[]) where v_workspace = any (app.my_hr_workspaces())
    union all select unnest('{private,cases}'::text[]) where v_workspace = any (app.my_case_workspaces())
    union all select 'pay' where v_workspace = any (app.my_pay_workspaces('payroll.view')));
  k record;
  v_count int;
  v_counts jsonb := '{}';
begin
  for k in select * from app.people_kinds where people <> '{}' loop
    continue when v_is_judged and k.owner_right = any ('{hr,cases}');
    continue when k.owner_right <> all (v_open) and not (v_is_own and k.owner_right <> all ('{hr,cases}'));
    execute format('select count(*) from public.%I where (%s) and (%s)', k.name,
      (select string_agg(format('%I = $1', c), ' or ') from unnest(k.people) c), case when k.owner_right = any (v_open) and not v_is_judged then 'true' else k.seen end)
    into v_count using p_id;
    if v_count > 0 then v_counts := v_counts || jsonb_build_object(k.name, v_count); end if;
  end loop;
  return v_counts;
end $$;

select app.offer('public.crewden_records_of(uuid)', 'authenticated');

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
    v_set := v_set || jsonb_build_object('currency', app.people_currency(new.workspace_id));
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

create or replace function app.unname(p_id uuid, p_new jsonb, p_old jsonb, p_column text, p_decides boolean, p_is_for_all boolean) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_today constant timestamptz := date_trunc('day', now(), 'UTC');
  v_days constant jsonb := jsonb_build_object('created_at', v_today, 'updated_at', v_today)
    || case when p_new ? 'submitted_at' then jsonb_build_object('submitted_at', v_today) else '{}' end;
begin
  if p_old <> '{}' then
    return jsonb_build_object('is_anonymous', p_old -> 'is_anonymous', 'created_at', p_old -> 'created_at',
      'updated_at', v_today)
      || case when (p_old ->> 'is_anonymous')::boolean then jsonb_build_object(p_column, null, 'created_by', null) else '{}' end;
  end if;
  if not (p_new ->> 'is_anonymous')::boolean then return v_days; end if;
  -- The row rules see no author any more, so whose it is has to be asked here.
  if not p_decides and not (p_is_for_all and exists (
    select from public.crewden_employees
    where id = (p_new ->> p_column)::uuid and workspace_id = (p_new ->> 'workspace_id')::uuid and id = any (app.my_people()))) then
    raise exception 'This can only be written by somebody who works here.' using errcode = '42501';
  end if;
  insert into app.unnamed_authors (record_id, user_id) values (p_id, auth.uid());
  return v_days || jsonb_build_object(p_column, null, 'created_by', null) || case when p_new ? 'reviewer_name' then '{"reviewer_name": null}'::jsonb else '{}' end;
end $$;

create or replace function app.mix_records() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  for v_id in execute format('select id from (
    select id from added union all select id from (
      select id from public.%I t where workspace_id in (select workspace_id from added) and created_at in (select created_at from added)
        and id not in (select id from added) order by random() limit 100 for update of t skip locked) others) day order by random()', tg_table_name)
  loop execute format('update public.%I set place = random() where id = $1', tg_table_name) using v_id; end loop;
  return null;
end $$;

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

create or replace function app.refuse_change() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception '%', tg_argv[0] using errcode = '42501';
end $$;

create or replace function app.note_who_acknowledged() returns trigger language plpgsql set search_path = '' as $$
begin
  new.acknowledged_for_them := case when tg_op = 'UPDATE' and old.employee_acknowledged then old.acknowledged_for_them else new.employee_acknowledged end;
  return new;
end $$;

create or replace function app.my_judged_people() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(e.id), '{}') from public.crewden_employees e
  where e.workspace_id = any ((select app.my_workspaces())::uuid[])
    and (e.account_id = auth.uid() or e.account_id is null and lower(trim(e.email)) = (select app.my_email())) and exists (
    select from public.workspace_members m
    where m.workspace_id = e.workspace_id and m.user_id <> auth.uid() and (app.role_rank(m.role) >= 3
      or exists (select from public.crewden_roles r where r.workspace_id = m.workspace_id and r.user_id = m.user_id)))
$$;

create or replace function app.follow_transfer() returns trigger language plpgsql security definer set search_path = '' as $$
declare e public.crewden_employees;
begin
  if tg_op <> 'INSERT' then
    if old.applied_at is not null then return null; end if;
    delete from public.crewden_salaries where employee_id = old.employee_id and from_day = old.effective_date and from_day > current_date
      and salary = old.salary_after and reason = 'Transfer';
    if tg_op = 'DELETE' then return null; end if;
  end if;
  select * into e from public.crewden_employees where id = new.employee_id;
  if e.id is null then return null; end if;
  if new.salary_after > 0 then perform app.note_salary(e, new.salary_after, new.effective_date, 'Transfer'); end if;
  if new.effective_date <= current_date then perform app.apply_transfer(new); end if;
  return null;
end $$;

create or replace function app.pay_facts(p_employee_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'salaries', (select coalesce(jsonb_agg(jsonb_build_object('from', from_day, 'salary', salary) order by from_day), '[]')
      from public.crewden_salaries where employee_id = p_employee_id),
    'unpaid', (select coalesce(jsonb_agg(jsonb_build_object('start_date', s.from_day, 'end_date', s.until_day)), '[]') from (
      select coalesce(actual_start_date, planned_start_date) as from_day, coalesce(actual_end_date, planned_end_date, '2999-12-31') as until_day
      from public.crewden_sabbaticals where employee_id = p_employee_id and pay_status = 'unpaid' and status = any ('{approved,active,completed}')
    ) s where s.from_day <= s.until_day),
    'adjustments', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'amount', amount, 'currency', currency, 'kind', adjustment_type,
      'day', coalesce(effective_date, created_at::date), 'is_recurring', is_recurring) order by effective_date, id), '[]')
      from public.crewden_payroll_adjustments a where employee_id = p_employee_id and status = 'approved'
        and (is_recurring or not exists (
          select from public.ledgra_pay_run_lines l where l.adjustment_ids <> '{}' and l.adjustment_ids @> array[a.id]))))
$$;

create or replace function app.keep_on_payroll() returns trigger language plpgsql set search_path = '' as $$
begin
  if (app.is_on_payroll(old.id) or old.salary is not null) and not old.workspace_id = any (app.my_pay_workspaces('payroll.edit')) then
    raise exception '% is paid here. Whoever looks after pay can delete this record.', old.first_name using errcode = '42501';
  end if;
  return old;
end $$;
set check_function_bodies = on;
-- End of the functions.

update app.people_kinds set seen = 'status <> ''draft''' where name = 'crewden_warnings';
select app.complete_people('public.crewden_grievances', '{"author": "employee_id", "decided": {"status": "open"}}', 'cases', 'employee_id');
select app.complete_people('public.crewden_wellness', '{"author": "employee_id"}', 'cases', 'employee_id');
select app.complete_people('public.crewden_feedback', '{"author": "reviewer_employee_id"}', 'given', 'subject_employee_id');
select app.complete_people('public.crewden_notice_board', '{"author": "posted_by"}', 'notices', 'posted_by');
select app.complete_people('public.crewden_suggestions', '{"author": "submitted_by", "decided": {"status": "submitted"}}', 'asked', 'submitted_by');
select app.complete_people('public.crewden_peer_reviews', '{"names": {"employee_id": ["reviewee_name", "reviewee_department"], "reviewer_id": ["reviewer_name"]}, "author": "reviewer_id"}', 'given', 'employee_id');
select app.complete_people('public.crewden_skills', '{"decided": {"verified_at": null}}', 'own', 'employee_id');
select app.rule_people(format('public.%I', name)::regclass,
  name = any ('{crewden_grievances,crewden_wellness,crewden_feedback,crewden_notice_board,crewden_suggestions,crewden_peer_reviews}'))
from app.people_kinds;
select app.keep_amounts_finite(format('public.%I', name)::regclass), app.keep_days_of_our_time(format('public.%I', name)::regclass) from app.people_kinds;
alter table public.crewden_company_events add check (start_date between '1900-01-01' and '2999-12-31' and end_date between '1900-01-01' and '2999-12-31') not valid;
alter table public.crewden_room_bookings add check (start_time between '1900-01-01' and '2999-12-31' and end_time between '1900-01-01' and '2999-12-31') not valid;
alter table public.crewden_notice_board add check (expires_at between '1900-01-01' and '2999-12-31') not valid;

-- What was written before changes places once.
update public.crewden_feedback set submitted_at = date_trunc('day', submitted_at, 'UTC');
do $$
declare
  v_table text;
  v_id uuid;
begin
  foreach v_table in array '{crewden_grievances,crewden_wellness,crewden_feedback,crewden_notice_board,crewden_suggestions,crewden_peer_reviews}'::text[] loop
    execute format('alter table public.%I disable trigger user', v_table);
    for v_id in execute format('select id from public.%I order by random()', v_table) loop
      execute format('update public.%I set place = random() where id = $1', v_table) using v_id;
    end loop;
    execute format('alter table public.%I enable trigger user', v_table);
  end loop;
end $$;

-- Before the author's name is taken off.
create trigger apart before insert or update on public.crewden_peer_reviews for each row when (new.employee_id = new.reviewer_id)
  execute function app.refuse_change('Colleagues review each other. Choose two people.');
create trigger apart before insert or update on public.crewden_feedback for each row
  when (new.subject_employee_id = new.reviewer_employee_id and new.feedback_type <> 'self')
  execute function app.refuse_change('Feedback on oneself is of the type "self".');

create trigger note_who_acknowledged before insert or update on public.crewden_warnings for each row
  when (current_user = 'authenticated') execute function app.note_who_acknowledged();
create trigger stand before update on public.crewden_warnings for each row
  when (current_user = 'authenticated' and old.employee_acknowledged and not old.acknowledged_for_them
    and (old.employee_id, old.subject, old.warning_type, old.severity, old.category, old.description, old.incident_date, old.corrective_action,
      old.improvement_deadline, old.warning_date, old.employee_acknowledged)
    is distinct from (new.employee_id, new.subject, new.warning_type, new.severity, new.category, new.description, new.incident_date, new.corrective_action,
      new.improvement_deadline, new.warning_date, new.employee_acknowledged))
  execute function app.refuse_change('They acknowledged this warning as it stands. Issue another one.');
create trigger stand before update on public.crewden_letters for each row
  when (current_user = 'authenticated' and old.status = 'sent'
    and (old.employee_id, old.title, old.letter_type, old.content, old.issued_date, old.effective_date, old.issued_by, old.status)
    is distinct from (new.employee_id, new.title, new.letter_type, new.content, new.issued_date, new.effective_date, new.issued_by, new.status))
  execute function app.refuse_change('This letter was sent as it stands. Write another one.');

drop trigger follow_transfer on public.crewden_transfers;
create trigger follow_transfer after insert or delete or update of employee_id, effective_date, salary_after on public.crewden_transfers
  for each row execute function app.follow_transfer();

-- The records that HR keeps. Each table says in one line whose they are:
--
--   shared  everyone here reads them, HR writes them
--   notices the same, once they are published
--   booked  everyone reads them and writes their own
--   own     people read and write their own, HR all
--   private the same, with whoever handles cases in place of HR
--   held    people read their own, HR writes them
--   asked   people ask for themselves, HR decides
--   given   by the second person about the first; both read it, the first once it is shared, and so does HR
--   pay     people read their own, whoever looks after pay writes them
--   hr      HR alone, and nobody what is about themselves
--   cases   whoever reported it, and those appointed to cases
--
-- p_people are the columns that say whose a record is, the first above all; p_others name further people. p_seen is
-- what must be so before they see it. p_completes is told to `app.complete_people_record`. What is marked `is_paper` in
-- `app.people_kinds` stays readable for a guest who has left.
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

-- Has a record completed as `app.complete_people_record` says, anew where it was already.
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

-- Writes the row rules of a kind of record, anew where it has some.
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

-- Who writes a review is for HR to say, and about whom: everybody else begins those of the people who report to them. A rating
-- of one's own manager, or of oneself, would look like any other.
create or replace function app.guard_review() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if auth.uid() is null or new.workspace_id = any (app.my_hr_workspaces()) and coalesce(new.employee_id <> all (app.my_judged_people()), true) then
    return new;
  elsif tg_op = 'UPDATE' then
    if (new.employee_id, new.reviewer_id) is distinct from (old.employee_id, old.reviewer_id) then
      raise exception 'HR says who writes a review, and about whom.' using errcode = '42501';
    end if;
  elsif not exists (select from public.crewden_employees where id = new.employee_id and manager_id = any (app.my_people())) then
    raise exception 'You review people who report to you, and whom HR asks you to.' using errcode = '42501';
  end if;
  return new;
end $$;

-- How many records of each kind are about somebody, as far as the caller may read them: worked out at once, since the row
-- rules of a hundred tables take their time.
create or replace function public.crewden_records_of(p_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_workspace constant uuid := (select workspace_id from public.crewden_employees where id = p_id);
  v_is_own constant boolean := p_id = any (app.my_people());
  v_is_reader constant boolean := p_id = any (app.my_paper_people());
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
    continue when k.owner_right <> all (v_open) and not (v_is_own and k.owner_right <> all ('{hr,cases}') or v_is_reader and k.is_paper);
    execute format('select count(*) from public.%I where (%s) and (%s)', k.name,
      (select string_agg(format('%I = $1', c), ' or ') from unnest(k.people) c), case when k.owner_right = any (v_open) and not v_is_judged then 'true' else k.seen end)
    into v_count using p_id;
    if v_count > 0 then v_counts := v_counts || jsonb_build_object(k.name, v_count); end if;
  end loop;
  return v_counts;
end $$;
select app.offer('public.crewden_records_of(uuid)', 'authenticated');

-- What the writer of a record leaves to the database. p_completes names
--   names      for a person's column, those for their name and department as they are now
--   reference  the column with a number of its own, and how it begins
--   times      the columns that only ever hold the time at which somebody wrote them
--   decided    what is not for those who ask, with what it is at first
--   author     the column with the person whom an anonymous record doesn't name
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

-- Who wrote an anonymous record stands apart, where nobody can read it, so that they can follow it and no one else can
-- tell. Its time would tell as much as a name, so all records of its kind only know their day.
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

-- An unsorted list follows the order in which its rows were written, and with it who wrote when. So each new record changes
-- places with others of its day. What is written anew stays where it was for those who come by an index, unless something
-- in one changes: hence `place`, which says nothing.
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

-- Asked for every row, and volatile: whoever adds a record reads it back in the same statement.
create or replace function app.wrote_unnamed(p_id uuid) returns boolean language sql volatile security definer set search_path = '' as $$
  select exists (select from app.unnamed_authors where record_id = p_id and user_id = auth.uid())
$$;

-- The current time in milliseconds, in digits and capital letters: "MR-M5X2K9QA".
create or replace function app.next_people_reference(p_prefix text) returns text language plpgsql volatile set search_path = '' as $$
declare
  v_left bigint := extract(epoch from clock_timestamp()) * 1000;
  v_text text := '';
begin
  while v_left > 0 loop
    v_text := substr('0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ', (v_left % 36)::int + 1, 1) || v_text;
    v_left := v_left / 36;
  end loop;
  return p_prefix || '-' || v_text;
end $$;

create or replace function app.sum_timesheet() returns trigger language plpgsql set search_path = '' as $$
begin
  new.total_hours := coalesce((select sum((day ->> 'hours')::numeric) from jsonb_array_elements(app.list(new.entries)) day), 0);
  new.billable_hours := new.total_hours;
  new.overtime_hours := greatest(new.total_hours - 40, 0);
  return new;
end $$;

create or replace function app.refuse_second_enrolment() returns trigger language plpgsql set search_path = '' as $$
begin
  if exists (select from public.crewden_training_enrollments where course_id = new.course_id and employee_id = new.employee_id and id <> new.id) then
    raise exception 'Already enrolled' using errcode = '23505';
  end if;
  return new;
end $$;

-- Whoever drives a car has it: its status follows.
create or replace function app.follow_driver() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.status = 'available' and tg_op = 'UPDATE' and old.status = 'assigned' then new.assigned_to := null; end if;
  if new.status = 'assigned' and new.assigned_to is null then new.status := 'available'; end if;
  if new.status = 'available' and new.assigned_to is not null then new.status := 'assigned'; end if;
  new.current_value := coalesce(new.current_value, new.purchase_cost);
  return new;
end $$;

create or replace function app.follow_holder() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.assigned_to is distinct from (case when tg_op = 'UPDATE' then old.assigned_to end) then
    new.assigned_at := case when new.assigned_to is not null then now() end;
    new.status := case when new.assigned_to is not null then 'assigned' else 'available' end;
  end if;
  return new;
end $$;

-- The placeholders of a text, in their order, each as often as it is used.
create or replace function app.note_variables() returns trigger language plpgsql set search_path = '' as $$
begin
  new.variables := coalesce((select jsonb_agg(word[1] order by n) from regexp_matches(new.content, '\{\{[A-Za-z0-9_]+\}\}', 'g') with ordinality m (word, n)), '[]');
  return new;
end $$;

create or replace function app.note_followup() returns trigger language plpgsql set search_path = '' as $$
begin
  new.needs_followup := new.mood_score <= 2 or new.stress_level >= 4;
  return new;
end $$;

-- One room, one meeting, whichever list it was booked in. Two people who book at the same moment go one after the other.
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

-- A month's instalment. Each takes its share of the loan off; the last one takes what is left.
create or replace function public.crewden_repay_loan(p_id uuid) returns void language plpgsql set search_path = '' as $$
begin
  update public.crewden_loans set instalments_paid = instalments_paid + 1,
    total_repaid = case when instalments_paid + 1 >= tenure_months then amount else round(amount * (instalments_paid + 1) / tenure_months, 2) end
  where id = p_id and status = 'active' and instalments_paid < tenure_months;
  if not found then raise exception 'Only a loan that is being paid back takes an instalment.' using errcode = 'PT409'; end if;
end $$;
select app.offer('public.crewden_repay_loan(uuid)', 'authenticated');

-- For what stands as it is from some moment on; the trigger says when, and what to tell.
create or replace function app.refuse_change() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception '%', tg_argv[0] using errcode = '42501';
end $$;

-- Whoever enters for somebody that they have read a warning is seen to have done so.
create or replace function app.note_who_acknowledged() returns trigger language plpgsql set search_path = '' as $$
begin
  new.acknowledged_for_them := case when tg_op = 'UPDATE' and old.employee_acknowledged then old.acknowledged_for_them else new.employee_acknowledged end;
  return new;
end $$;

-- Only who was warned can say that they have read it.
create or replace function public.crewden_acknowledge_warning(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.crewden_warnings set status = 'acknowledged', employee_acknowledged = true, acknowledged_at = now(), acknowledged_for_them = false
  where id = p_id and employee_id = any (app.my_people()) and status = 'active';
  if not found then raise exception 'This warning is not yours, or was acknowledged already.' using errcode = '42501'; end if;
end $$;
select app.offer('public.crewden_acknowledge_warning(uuid)', 'authenticated');

-- Says for the caller that they have read a notice or a policy that asks for it, once.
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

-- A letter is not for anybody to read while it has words in braces: they stand for what nobody has filled in.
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

-- Writes a letter from a template, with what is known of the person in place of the words in braces. Others stay, to be
-- filled in by hand.
create or replace function public.crewden_write_letter(p_template_id uuid, p_employee_id uuid) returns public.crewden_letters
language plpgsql set search_path = '' as $$
declare
  t public.crewden_document_templates;
  v public.crewden_letters;
  v_text text;
  v_fact record;
begin
  update public.crewden_document_templates set usage_count = usage_count + 1 where id = p_template_id returning * into t;
  if t.id is null then raise exception 'This template no longer exists.' using errcode = 'PT404'; end if;
  v_text := t.content;
  for v_fact in select key, value from jsonb_each_text(app.letter_facts(p_employee_id, t.workspace_id)) loop
    v_text := replace(v_text, '{{' || v_fact.key || '}}', v_fact.value);
  end loop;
  insert into public.crewden_letters (workspace_id, employee_id, title, content, issued_date, letter_type)
  values (t.workspace_id, p_employee_id, t.name, v_text, app.people_day(t.workspace_id), case when t.category = any ('{offer,warning}') then t.category else 'other' end)
  returning * into v;
  return v;
end $$;
select app.offer('public.crewden_write_letter(uuid,uuid)', 'authenticated');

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
    'last_day', to_char(e.termination_date, 'FMDD FMMonth YYYY'), 'today', to_char(app.people_day(w.id), 'FMDD FMMonth YYYY'),
    'company_name', w.name, 'salary', case when e.workspace_id = any (app.my_pay_workspaces('payroll.view')) then app.salary_text(e) end))
  from public.crewden_employees e join public.workspaces w on w.id = e.workspace_id
  left join public.crewden_departments d on d.id = e.department_id left join public.crewden_employees m on m.id = e.manager_id
  where e.id = p_employee_id and e.workspace_id = p_workspace_id and p_workspace_id = any (app.my_hr_workspaces())
$$;

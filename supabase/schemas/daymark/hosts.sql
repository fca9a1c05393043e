-- When people can be booked. Free times are worked out by src/lib/booking; here is what they are worked out from, and a count
-- of its changes, by which a booking that comes in between is noticed.

create or replace function app.daymark_touch(p_users uuid[]) returns void language sql security definer set search_path = '' as $$
  insert into public.daymark_settings as s (user_id)
  select id from auth.users where id = any (p_users) order by id
  on conflict (user_id) do update set version = s.version + 1
$$;

-- For tables whose rows name one person.
create or replace function app.daymark_changed() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.daymark_touch(array[case when tg_op <> 'INSERT' then old.user_id end, case when tg_op <> 'DELETE' then new.user_id end]);
  return null;
end $$;

-- The database itself would also take "Foo+3", which nothing else can read.
create or replace function app.require_zone(p_zone text) returns void language plpgsql stable set search_path = '' as $$
begin
  if p_zone <> 'UTC' and not exists (select from pg_catalog.pg_timezone_names where name = p_zone) then
    raise exception 'This time zone isn’t known.' using errcode = '23514';
  end if;
end $$;

create or replace function app.daymark_count_setting() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'UPDATE' then new.version := old.version + 1; end if;
  perform app.require_zone(new.timezone);
  return new;
end $$;

-- A name that somebody had stays theirs: their customers would land with whoever took it.
create or replace function app.keep_booking_name() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.username := nullif(lower(trim(new.username)), '');
  if new.username is null then return new; end if;
  if new.username !~ '^[a-z0-9]([a-z0-9-]*[a-z0-9])?$' or length(new.username) not between 3 and 60 then
    raise exception 'Only lowercase letters, numbers, and hyphens. Min 3 characters.' using errcode = '23514';
  end if;
  insert into app.booking_names (name, user_id) values (new.username, new.user_id) on conflict do nothing;
  if not exists (select from app.booking_names where name = new.username and user_id = new.user_id) then
    raise exception 'This username is already taken. Please choose another.' using errcode = '23505';
  end if;
  return new;
end $$;

create or replace function public.is_booking_name_free(p_name text) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (select from app.booking_names where name = lower(trim(p_name)) and user_id is distinct from auth.uid())
$$;
select app.offer('public.is_booking_name_free(text)', 'authenticated');

-- A day's hours in order, those that touch as one: else their times were offered twice.
create or replace function app.merged_hours(p_slots jsonb) returns jsonb language plpgsql immutable set search_path = '' as $$
declare
  v record;
  v_start text;
  v_end text;
  v_merged jsonb := '[]';
begin
  for v in select s ->> 'start' as begins, s ->> 'end' as ends from jsonb_array_elements(app.list(p_slots)) s order by 1, 2 loop
    if coalesce(v.begins !~ '^([01]\d|2[0-3]):[0-5]\d$' or v.ends !~ '^(([01]\d|2[0-3]):[0-5]\d|24:00)$' or v.ends <= v.begins, true) then
      raise exception 'Hours begin and end on the same day, and end after they begin.' using errcode = '23514';
    end if;
    if v_end >= v.begins then
      v_end := greatest(v_end, v.ends);
    else
      if v_start is not null then v_merged := v_merged || jsonb_build_object('start', v_start, 'end', v_end); end if;
      v_start := v.begins;
      v_end := v.ends;
    end if;
  end loop;
  return case when v_start is null then v_merged else v_merged || jsonb_build_object('start', v_start, 'end', v_end) end;
end $$;

-- Saves the hours of some weekdays: {"1": [{"start": "09:00", "end": "17:00"}]}. Whoever saves them first can be booked from
-- then on, by the clock that their page goes by.
create or replace function public.save_booking_hours(p_days jsonb, p_zone text, p_calendar_id uuid default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_user_id constant uuid := auth.uid();
begin
  if p_calendar_id is not null and not exists (select from public.user_calendars where id = p_calendar_id and user_id = v_user_id) then
    raise exception 'This calendar isn’t yours.' using errcode = '42501';
  end if;
  insert into public.daymark_settings (user_id, timezone) values (v_user_id, p_zone)
  on conflict (user_id) do update set timezone = coalesce(daymark_settings.timezone, excluded.timezone);
  insert into public.daymark_hours as h (user_id, calendar_id, weekday, slots)
  select v_user_id, p_calendar_id, key::int, app.merged_hours(value) from jsonb_each(p_days)
  on conflict (user_id, calendar_id, weekday) do update set slots = excluded.slots;
end $$;
select app.offer('public.save_booking_hours(jsonb,text,uuid)', 'authenticated');

-- One default calendar for each person.
create or replace function app.keep_one_default_calendar() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.is_default then
    update public.user_calendars set is_default = false where user_id = new.user_id and id <> new.id and is_default;
  end if;
  return new;
end $$;

-- The colleagues who have saved their hours: nobody else can be made a host, or strangers could book whom they like.
create or replace function public.bookable_colleagues(p_workspace_id uuid) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct m.user_id), '{}') from public.workspace_members m join public.daymark_hours h on h.user_id = m.user_id
  where m.workspace_id = p_workspace_id and m.role <> 'guest' and p_workspace_id = any (app.my_workspaces())
$$;
select app.offer('public.bookable_colleagues(uuid)', 'authenticated');

-- Everything by which the free times of some people are worked out, in milliseconds since 1970. A moved booking doesn't stand
-- in its own way. What begins shortly after the wished-for moments counts too: a meeting that begins then would reach into it.
create or replace function public.booking_state(
  p_hosts uuid[], p_meeting_type_id uuid, p_from timestamptz, p_until timestamptz, p_without uuid default null
) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_object_agg(u.id, jsonb_build_object(
    'version', s.version,
    'zone', coalesce(s.timezone, 'UTC'),
    'step', s.step_minutes,
    'hours', (
      select jsonb_object_agg(weekday, slots) from public.daymark_hours
      where user_id = u.id and calendar_id is not distinct from (
        select calendar_id from public.daymark_hours h where h.user_id = u.id and h.calendar_id = t.calendar_id limit 1)),
    'away', (
      select coalesce(jsonb_agg(jsonb_build_array(start_date, end_date)), '[]') from public.daymark_out_of_office
      where user_id = u.id and end_date >= (p_from - interval '1 day')::date and start_date <= (p_until + interval '1 day')::date),
    'bookings', (
      select coalesce(jsonb_agg(jsonb_build_array(
        extract(epoch from starts_at) * 1000, extract(epoch from ends_at) * 1000, buffer_before_minutes, buffer_after_minutes, meeting_type_id)), '[]')
      from public.bookings
      -- A week around, since limits count whole weeks.
      where host_ids @> array[u.id] and status in ('pending', 'confirmed') and id is distinct from p_without
        and starts_at between p_from - interval '8 days' and p_until + interval '8 days'),
    'busy', (
      select coalesce(jsonb_agg(jsonb_build_array(extract(epoch from b.starts_at) * 1000, extract(epoch from b.ends_at) * 1000)), '[]')
      from public.daymark_busy_times b join public.daymark_connections c on c.id = b.connection_id
      where b.user_id = u.id and c.sync_enabled and b.ends_at > p_from - interval '2 days' and b.starts_at < p_until + interval '2 days'),
    'meetings', (
      select coalesce(jsonb_agg(jsonb_build_object('starts_at', m.starts_at, 'ends_at', m.ends_at, 'timezone', m.timezone,
        'recurrence_type', m.recurrence_type, 'recurrence_end_date', m.recurrence_end_date)), '[]')
      from public.workspace_meetings m join public.workspace_members w on w.workspace_id = m.workspace_id and w.user_id = u.id
      where m.people @> array[u.id] and m.starts_at < p_until + interval '2 days'
        and (m.recurrence_type = 'none' and m.ends_at > p_from - interval '2 days'
          or m.recurrence_type <> 'none' and coalesce(m.recurrence_end_date >= (p_from - interval '4 days')::date, true))),
    'rules', (
      select coalesce(jsonb_agg(jsonb_build_object('type', workflow_type, 'config', config, 'meeting_type_id', meeting_type_id)), '[]')
      from public.daymark_booking_workflows
      where user_id = u.id and is_enabled and workflow_type in ('buffer_time', 'booking_limit')
        and (meeting_type_id is null or meeting_type_id = p_meeting_type_id))
  )), '{}')
  from unnest(p_hosts) u (id) join public.daymark_settings s on s.user_id = u.id
    left join public.meeting_types t on t.id = p_meeting_type_id
  where exists (select from public.daymark_hours where user_id = u.id)
$$;
select app.offer('public.booking_state(uuid[],uuid,timestamp with time zone,timestamp with time zone,uuid)', 'service_role');

-- By which clock somebody's whole days elsewhere are read, and for how many days ahead: as far as guests can book them.
create or replace function public.calendar_reach(p_user_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('zone', (select timezone from public.daymark_settings where user_id = p_user_id), 'days', greatest(120, (
    select max(case max_days_ahead when 0 then 730 else max_days_ahead end) + 2 from public.meeting_types
    where is_active and (created_by = p_user_id or id in (select meeting_type_id from public.team_meeting_members where user_id = p_user_id)
      or team_id in (select team_id from public.daymark_team_members where user_id = p_user_id)))))
$$;
select app.offer('public.calendar_reach(uuid)', 'service_role');

-- What a calendar elsewhere says, in place of what it said before.
create or replace function public.note_busy_times(p_connection_id uuid, p_times jsonb, p_error text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_user_id uuid;
  v_times constant jsonb := (select coalesce(jsonb_agg(t order by t), '[]') from jsonb_array_elements(p_times) t);
begin
  update public.daymark_connections set error = left(p_error, 500), tried_at = now(), read_at = case when p_error is null then now() else read_at end
  where id = p_connection_id returning user_id into v_user_id;
  -- Without an answer, what is known holds.
  if v_user_id is null or p_error is not null then return; end if;
  -- What hasn't changed makes nobody's booking begin anew.
  if v_times = (
    select coalesce(jsonb_agg(t order by t), '[]') from (
      select jsonb_build_array((extract(epoch from starts_at) * 1000)::bigint, (extract(epoch from ends_at) * 1000)::bigint) as t
      from public.daymark_busy_times where connection_id = p_connection_id) b) then return; end if;
  delete from public.daymark_busy_times where connection_id = p_connection_id;
  insert into public.daymark_busy_times (connection_id, user_id, starts_at, ends_at)
  select p_connection_id, v_user_id, to_timestamp((t ->> 0)::numeric / 1000), to_timestamp((t ->> 1)::numeric / 1000)
  from jsonb_array_elements(v_times) t where (t ->> 1)::numeric > (t ->> 0)::numeric;
  perform app.daymark_touch(array[v_user_id]);
end $$;
select app.offer('public.note_busy_times(uuid,jsonb,text)', 'service_role');

create or replace function app.plan_busy_times() returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('daymark-busy', '{}', date_bin('15 minutes', now(), 'epoch') + interval '15 minutes',
    'busy ' || date_bin('15 minutes', now(), 'epoch'))
$$;

-- What somebody no longer connects is closed, keys and all.
create or replace function app.forget_connection() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.connected_accounts where id = old.account_id;
  return null;
end $$;

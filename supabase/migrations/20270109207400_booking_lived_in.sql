-- Whether it stands in people's calendars: they are told when it moves or ends, also while another time waits for the host's answer.
alter table public.bookings add column was_confirmed boolean not null default false;
update public.bookings set was_confirmed = true where status in ('confirmed', 'no_show', 'cancelled') or reschedule_count > 0;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.book_meeting(p_booking jsonb, p_versions jsonb) returns public.bookings
language plpgsql security definer set search_path = '' as $$
declare
  v public.bookings;
  v_new constant public.bookings := jsonb_populate_record(null::public.bookings, p_booking);
begin
  perform app.lock_hosts(p_versions);
  -- The same press, sent again.
  select * into v from public.bookings where request_id = v_new.request_id;
  if found then return v; end if;
  insert into public.bookings (workspace_id, meeting_type_id, title, host_user_id, host_ids, starts_at, ends_at, buffer_before_minutes, buffer_after_minutes,
    status, guest_name, guest_email, guest_timezone, guest_notes, answers, additional_attendees, location_type, location, request_id, was_confirmed)
  values (v_new.workspace_id, v_new.meeting_type_id, v_new.title, v_new.host_ids[1], v_new.host_ids, v_new.starts_at, v_new.ends_at,
    v_new.buffer_before_minutes, v_new.buffer_after_minutes, v_new.status, v_new.guest_name, lower(trim(v_new.guest_email)), v_new.guest_timezone, v_new.guest_notes,
    coalesce(v_new.answers, '[]'), v_new.additional_attendees, v_new.location_type, coalesce(v_new.location, ''), v_new.request_id,
    v_new.status = 'confirmed')
  returning * into v;
  perform app.plan_booking(v);
  perform app.tell_of_booking(v, case v.status when 'pending' then 'requested' else 'created' end, v.guest_name);
  return v;
end $$;

select app.offer('public.book_meeting(jsonb,jsonb)', 'service_role');

create or replace function app.settle_booking(p public.bookings, p_status text, p_reason text, p_by text default null) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v public.bookings;
begin
  update public.bookings b set status = p_status, sequence = sequence + 1, was_confirmed = was_confirmed or p_status = 'confirmed',
    cancellation_reason = case when p_status in ('cancelled', 'rejected') then nullif(trim(p_reason), '') else cancellation_reason end
  where id = p.id and case p_status
    when 'confirmed' then status = 'pending' and ends_at > now() or status = 'no_show'
    when 'rejected' then status = 'pending'
    when 'expired' then status = 'pending'
    when 'cancelled' then status in ('pending', 'confirmed') and ends_at > now()
    when 'no_show' then status = 'confirmed' and starts_at <= now()
    else false end
  returning * into v;
  if not found then return false; end if;
  -- Somebody came after all: nobody needs a letter about that.
  if p.status = 'no_show' then return true; end if;
  if p_status = 'confirmed' then perform app.plan_booking(v); end if;
  perform app.tell_of_booking(v, case p_status when 'confirmed' then 'created' else p_status end, p_by);
  return true;
end $$;

create or replace function app.hand_on_bookings(p_workspace_id uuid, p_user_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.bookings;
  v_next uuid;
begin
  for v in
    select * from public.bookings where workspace_id = p_workspace_id and host_ids @> array[p_user_id] and status in ('pending', 'confirmed') and ends_at > now()
    order by starts_at
  loop
    v_next := (
      select h from public.meeting_types t, unnest(app.hosts_of(t)) with ordinality u (h, n)
      where t.id = v.meeting_type_id and h <> p_user_id and h <> all (v.host_ids) and not exists (
        select from public.bookings o where o.host_ids @> array[h] and o.status in ('pending', 'confirmed') and o.starts_at < v.ends_at and o.ends_at > v.starts_at)
      order by n limit 1);
    if v_next is null and cardinality(v.host_ids) = 1 then v_next := app.heir_of(p_workspace_id, p_user_id); end if;
    if v_next is null and cardinality(v.host_ids) = 1 then continue; end if;
    update public.bookings set host_ids = ids, host_user_id = ids[1], sequence = sequence + 1
    from (select case when v_next is null then array_remove(v.host_ids, p_user_id) else array_replace(v.host_ids, p_user_id, v_next) end as ids) i
    where id = v.id returning bookings.* into v;
    perform app.plan_booking(v);
    perform app.tell_of_booking(v, 'handed_on');
  end loop;
  update public.meeting_types t set former_owners = former_owners || created_by, created_by = n.next
  from (select app.heir_of(p_workspace_id, p_user_id) as next) n
  where t.workspace_id = p_workspace_id and t.created_by = p_user_id and n.next is not null;
  delete from public.team_meeting_members h using public.meeting_types t where h.meeting_type_id = t.id and t.workspace_id = p_workspace_id and h.user_id = p_user_id;
  delete from public.daymark_team_members h using public.daymark_teams t where h.team_id = t.id and t.workspace_id = p_workspace_id and h.user_id = p_user_id;
end $$;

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
set check_function_bodies = on;
-- End of the functions.

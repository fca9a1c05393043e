-- What was booked. Its hour was worked out outside, from what stood here then: each change locks its hosts first and is refused
-- where anything about them has changed since, so that no hour is given away twice.

create or replace function app.booking_changed() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.daymark_touch(new.host_ids || case when tg_op = 'UPDATE' then old.host_ids else '{}' end);
  return null;
end $$;

create or replace function app.lock_hosts(p_versions jsonb) returns void language plpgsql security definer set search_path = '' as $$
declare v_versions jsonb;
begin
  select jsonb_object_agg(user_id, version) into v_versions from (
    select user_id, version from public.daymark_settings
    where user_id in (select key::uuid from jsonb_object_keys(p_versions) key) order by user_id for update) s;
  if v_versions is distinct from p_versions then
    raise exception 'Something has changed in this calendar meanwhile. Please try again.' using errcode = 'PT409', detail = 'changed';
  end if;
end $$;

-- Letters, the reminder, what follows the meeting, and the end of a request that nobody answered.
create or replace function app.plan_booking(p public.bookings) returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.daymark_notification_preferences;
  v_about constant jsonb := jsonb_build_object('booking_id', p.id, 'sequence', p.sequence);
begin
  select * into v from public.daymark_notification_preferences where user_id = p.host_user_id;
  if p.status = 'pending' then
    perform public.schedule_work('daymark-lapse', v_about, p.starts_at, p.id || ' ' || p.sequence);
  elsif p.status = 'confirmed' then
    if p.starts_at - coalesce(v.reminder_hours, 24) * interval '1 hour' > now() then
      perform public.schedule_work('daymark-letters', v_about || '{"event": "reminder"}', p.starts_at - coalesce(v.reminder_hours, 24) * interval '1 hour',
        'reminder ' || p.id || ' ' || p.sequence);
    end if;
    if p.ends_at + coalesce(v.followup_delay_hours, 24) * interval '1 hour' > now() then
      perform public.schedule_work('daymark-letters', v_about || '{"event": "followup"}', p.ends_at + coalesce(v.followup_delay_hours, 24) * interval '1 hour',
        'followup ' || p.id || ' ' || p.sequence);
    end if;
  end if;
end $$;

-- Tells the guest, the hosts and their webhooks. The events are those of webhooks without "booking_".
create or replace function app.tell_of_booking(p public.bookings, p_event text, p_by text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_data constant jsonb := jsonb_build_object('id', p.id, 'event_type', p.title, 'status', p.status, 'starts_at', p.starts_at, 'ends_at', p.ends_at,
    'location', p.location, 'meeting_url', p.meeting_url, 'cancellation_reason', p.cancellation_reason, 'reschedule_count', p.reschedule_count);
begin
  -- Nobody gets a letter that says they didn't come.
  if p_event <> 'no_show' then
    perform public.schedule_work('daymark-letters',
      jsonb_build_object('booking_id', p.id, 'sequence', p.sequence, 'event', p_event, 'by_guest', p_by is not null, 'starts_at', p.starts_at),
      now(), p_event || ' ' || p.id || ' ' || p.sequence);
  end if;
  perform app.happened(p, p_event, p.host_ids, jsonb_build_object('by', p_by, 'notice', case p_event
    when 'created' then 'New booking' when 'requested' then 'Somebody asks for a meeting' when 'rescheduled' then case p.status when 'pending' then 'Another time is asked for' else 'Booking moved' end
    when 'cancelled' then 'Booking cancelled' when 'expired' then 'A request has lapsed' when 'handed_on' then 'You take over a booking' else null end,
    'message', p.title || ' · ' || p.guest_name));
  for v in
    select id, config from public.daymark_booking_workflows
    where user_id = any (p.host_ids) and workflow_type = 'webhook' and is_enabled and (meeting_type_id is null or meeting_type_id = p.meeting_type_id)
      and config -> 'events' ? ('booking_' || p_event)
  loop
    perform app.queue_delivery('daymark', null, v.id, 'booking_' || p_event, v_data || case when v.config -> 'include_guest_details' = 'false' then '{}'
      else jsonb_build_object('guest_name', p.guest_name, 'guest_email', p.guest_email) end);
  end loop;
end $$;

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

-- The booking that a press has made, for one whose answer was lost.
create or replace function public.find_booking(p_request_id uuid) returns setof public.bookings language sql stable security definer set search_path = '' as $$
  select * from public.bookings where request_id = p_request_id
$$;
select app.offer('public.find_booking(uuid)', 'service_role');

create or replace function public.move_booking(
  p_id uuid, p_starts_at timestamptz, p_ends_at timestamptz, p_versions jsonb, p_by_guest boolean
) returns public.bookings language plpgsql security definer set search_path = '' as $$
declare v public.bookings;
begin
  perform app.lock_hosts(p_versions);
  select * into v from public.bookings where id = p_id and status in ('pending', 'confirmed') and ends_at > now();
  if not found then raise exception 'This booking has ended, so it can’t be moved.' using errcode = 'PT409', detail = 'ended'; end if;
  -- Sent twice.
  if v.starts_at = p_starts_at and v.ends_at = p_ends_at then return v; end if;
  update public.bookings b set starts_at = p_starts_at, ends_at = p_ends_at, sequence = sequence + 1, reschedule_count = reschedule_count + 1,
    -- Another hour is another question to a host who wants to be asked.
    status = case when p_by_guest and (select requires_confirmation from public.meeting_types where id = b.meeting_type_id) then 'pending' else status end
  where id = p_id returning * into v;
  perform app.plan_booking(v);
  perform app.tell_of_booking(v, 'rescheduled', case when p_by_guest then v.guest_name end);
  return v;
end $$;
select app.offer('public.move_booking(uuid,timestamp with time zone,timestamp with time zone,jsonb,boolean)', 'service_role');

create or replace function app.settle_booking(p public.bookings, p_status text, p_reason text, p_by text default null) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v public.bookings;
begin
  update public.bookings b set status = p_status, sequence = sequence + 1, was_confirmed = was_confirmed or p_status = 'confirmed',
    -- Whoever never got an answer to their press, and heard by letter that it came to nothing, books anew with the next one.
    request_id = case when p_status not in ('cancelled', 'rejected', 'expired') then request_id end,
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
  if p_status = 'confirmed' then perform app.plan_booking(v); end if;
  -- Somebody came after all: nobody needs a letter about that.
  if p.status = 'no_show' then return true; end if;
  perform app.tell_of_booking(v, case p_status when 'confirmed' then 'created' else p_status end, p_by);
  return true;
end $$;

-- A host accepts, declines or cancels, or says that nobody came. Gives how many of the bookings that was possible for.
create or replace function public.settle_bookings(p_ids uuid[], p_status text, p_reason text default null) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v public.bookings;
  v_count int := 0;
begin
  if p_status not in ('confirmed', 'rejected', 'cancelled', 'no_show') then raise exception 'A host can’t do that.' using errcode = '42501'; end if;
  for v in select * from public.bookings where id = any (p_ids) and host_ids @> array[auth.uid()] order by id limit 500 loop
    v_count := v_count + app.settle_booking(v, p_status, left(p_reason, 2000))::int;
  end loop;
  return v_count;
end $$;
select app.offer('public.settle_bookings(uuid[],text,text)', 'authenticated');

create or replace function public.cancel_as_guest(p_id uuid, p_reason text) returns boolean language sql security definer set search_path = '' as $$
  select app.settle_booking(b, 'cancelled', left(p_reason, 2000), b.guest_name) from public.bookings b where id = p_id
$$;
select app.offer('public.cancel_as_guest(uuid,text)', 'service_role');

-- The hour of a request has come, and its host never answered.
create or replace function public.lapse_booking(p_id uuid, p_sequence int) returns void language sql security definer set search_path = '' as $$
  select app.settle_booking(b, 'expired', null, 'Time') from public.bookings b where id = p_id and sequence = p_sequence and starts_at <= now()
$$;
select app.offer('public.lapse_booking(uuid,int)', 'service_role');

-- The page on which a guest chooses another time, once a booking has come to nothing.
create or replace function app.page_to_book_again(p public.bookings) returns text language sql stable security definer set search_path = '' as $$
  select '/book/' || o.username || '/' || t.slug from public.meeting_types t join public.profiles o on o.user_id = t.created_by
  where t.id = p.meeting_type_id and t.is_active
$$;

-- What messengers say of a guest's own page.
create or replace function public.daymark_introduce_booking(p_token text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', b.title, 'company', (
    select string_agg(app.person_label(h), ', ' order by n) from unnest(b.host_ids) with ordinality u (h, n)))
  from app.working_link('daymark', p_token) link join public.bookings b on b.id = (link ->> 'id')::uuid
$$;
select app.offer('public.daymark_introduce_booking(text)', 'service_role');

-- What a guest's own page shows. One who is late, and marked as missing, still finds the way to the meeting.
create or replace function public.booking_for_guest(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', b.title, 'status', case b.status when 'no_show' then 'confirmed' else b.status end, 'starts_at', b.starts_at, 'ends_at', b.ends_at, 'sequence', b.sequence,
    'guest_name', b.guest_name, 'guest_email', b.guest_email, 'guest_timezone', b.guest_timezone, 'location_type', b.location_type, 'location', b.location,
    'meeting_url', case when b.status in ('confirmed', 'no_show') then b.meeting_url end, 'cancellation_reason', b.cancellation_reason,
    'hosts', (select jsonb_agg(app.person_label(h) order by n) from unnest(b.host_ids) with ordinality u (h, n)),
    'branding', (select to_jsonb(p) - '{id,user_id,document_font,document_company_name,created_at,updated_at}'::text[]
      from public.booking_page_branding p where p.user_id = b.host_user_id),
    'is_mailed', coalesce((select email_confirmation from public.daymark_notification_preferences where user_id = b.host_user_id), true) and app.guest_wants_mail(b),
    'again', app.page_to_book_again(b), 'can_move', b.meeting_type_id is not null, 'max_days_ahead', (select max_days_ahead from public.meeting_types where id = b.meeting_type_id),
    'after', (
      select coalesce(jsonb_agg(jsonb_build_object('type', workflow_type, 'config', config) order by meeting_type_id is null, created_at), '[]') from public.daymark_booking_workflows
      where user_id = b.host_user_id and is_enabled and workflow_type in ('auto_redirect', 'confirmation_redirect')
        and (meeting_type_id is null or meeting_type_id = b.meeting_type_id)))
  from public.bookings b where b.id = p_id
$$;
select app.offer('public.booking_for_guest(uuid)', 'service_role');

-- Guests with an account of their own choose whether letters about bookings reach them.
create or replace function app.guest_wants_mail(p public.bookings) returns boolean language sql stable security definer set search_path = '' as $$
  select coalesce((
    select notify_as_guest from public.daymark_notification_preferences n join auth.users u on u.id = n.user_id where lower(u.email) = p.guest_email), true)
$$;

-- Everything that a letter about a booking says, and who wants one.
create or replace function public.booking_to_mail(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(b) || jsonb_build_object(
    'preferences', (select to_jsonb(p) from public.daymark_notification_preferences p where user_id = b.host_user_id),
    'again', app.page_to_book_again(b), 'guest_wants', app.guest_wants_mail(b),
    'look', (select to_jsonb(l) from public.booking_page_branding l where user_id = b.host_user_id),
    'hosts', (
      select coalesce(jsonb_agg(jsonb_build_object('id', h, 'name', app.person_label(h), 'email', u.email, 'timezone', coalesce(s.timezone, 'UTC'),
        'wants', coalesce(p.notify_as_host, true)) order by n), '[]')
      from unnest(b.host_ids) with ordinality x (h, n) join auth.users u on u.id = h
        left join public.daymark_settings s on s.user_id = h left join public.daymark_notification_preferences p on p.user_id = h))
  from public.bookings b where b.id = p_id
$$;
select app.offer('public.booking_to_mail(uuid)', 'service_role');

-- A workspace that is deleted takes its bookings along. Guests hear that nobody will be there, and what the letters say goes with them.
create or replace function app.call_off_booking() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('daymark-letters', jsonb_build_object('event', 'cancelled', 'by_guest', false, 'facts',
    public.booking_to_mail(old.id) || jsonb_build_object('status', 'cancelled', 'sequence', old.sequence + 1, 'again', null)));
  return old;
end $$;

create or replace function public.note_meeting_url(p_id uuid, p_url text) returns text language sql security definer set search_path = '' as $$
  update public.bookings set meeting_url = coalesce(meeting_url, p_url) where id = p_id returning meeting_url
$$;
select app.offer('public.note_meeting_url(uuid,text)', 'service_role');

-- Who looks after what somebody leaves behind: whoever runs the workspace.
create or replace function app.heir_of(p_workspace_id uuid, p_user_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select user_id from public.workspace_members where workspace_id = p_workspace_id and user_id <> p_user_id and role in ('owner', 'admin')
  order by role = 'owner' desc, created_at, user_id limit 1
$$;

-- Whether somebody could meet the guests of a colleague's booking.
create or replace function app.is_free_for(p_user_id uuid, p public.bookings) returns boolean language sql stable security definer set search_path = '' as $$
  select not exists (
      select from public.bookings where host_ids @> array[p_user_id] and status in ('pending', 'confirmed') and starts_at < p.ends_at and ends_at > p.starts_at)
    and not exists (
      select from public.workspace_meetings where people @> array[p_user_id] and recurrence_type = 'none' and starts_at < p.ends_at and ends_at > p.starts_at)
    and not exists (
      select from public.daymark_busy_times b join public.daymark_connections c on c.id = b.connection_id
      where b.user_id = p_user_id and c.sync_enabled and b.starts_at < p.ends_at and b.ends_at > p.starts_at)
    and not exists (
      select from public.daymark_out_of_office a left join public.daymark_settings s on s.user_id = a.user_id
      where a.user_id = p_user_id and (p.starts_at at time zone coalesce(s.timezone, 'UTC'))::date between a.start_date and a.end_date)
$$;

-- Whether a booking lies within somebody's hours, by their own clock.
create or replace function app.works_at(p_user_id uuid, p public.bookings) returns boolean language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.daymark_settings s
      cross join lateral (select p.starts_at at time zone coalesce(s.timezone, 'UTC') as begins, p.ends_at at time zone coalesce(s.timezone, 'UTC') as ends) l
      join public.daymark_hours h on h.user_id = s.user_id and h.weekday = extract(dow from l.begins)
      cross join lateral jsonb_array_elements(h.slots) slot
    where s.user_id = p_user_id and slot ->> 'start' <= to_char(l.begins, 'HH24:MI')
      and slot ->> 'end' >= case when l.ends::date > l.begins::date then '24:00' else to_char(l.ends, 'HH24:MI') end)
$$;

-- Where a host leaves, a colleague who is free then meets the guests, and keeps the pages that lead to them.
create or replace function app.hand_on_bookings(p_workspace_id uuid, p_user_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.bookings;
  v_type public.meeting_types;
  v_next uuid;
  v_actor constant text := coalesce(current_setting('app.actor', true), '');
begin
  -- It comes from whoever leaves. An admin who takes them out may be the one who meets their guests, and hears of it like others.
  perform set_config('app.actor', coalesce(app.person_label(p_user_id), 'A former colleague'), true);
  for v in
    select * from public.bookings where workspace_id = p_workspace_id and host_ids @> array[p_user_id] and status in ('pending', 'confirmed') and ends_at > now()
    order by starts_at
  loop
    v_next := (
      select h from public.meeting_types t, unnest(app.hosts_of(t)) with ordinality u (h, n)
      where t.id = v.meeting_type_id and h <> p_user_id and h <> all (v.host_ids) and app.is_free_for(h, v)
      -- Nobody gets up at night for it while a colleague elsewhere is at work.
      order by app.works_at(h, v) desc, n limit 1);
    if v_next is null and cardinality(v.host_ids) = 1 then v_next := app.heir_of(p_workspace_id, p_user_id); end if;
    if v_next is null and cardinality(v.host_ids) = 1 then continue; end if;
    -- It leaves their calendar, too, or they would still come, and count as busy.
    perform public.schedule_work('daymark-letter', jsonb_build_object('event', 'cancelled', 'reader', 'host', 'email', u.email, 'by_guest', false, 'facts',
      public.booking_to_mail(v.id) || jsonb_build_object('status', 'cancelled', 'sequence', v.sequence + 1, 'again', null)))
    from auth.users u left join public.daymark_notification_preferences n on n.user_id = u.id
    where u.id = p_user_id and v.was_confirmed and coalesce(n.notify_as_host, true);
    update public.bookings set host_ids = ids, host_user_id = ids[1], sequence = sequence + 1,
      -- A link of the former host's own account opens to nobody else.
      meeting_url = case when ids[1] = host_user_id then meeting_url end
    from (select case when v_next is null then array_remove(v.host_ids, p_user_id) else array_replace(v.host_ids, p_user_id, v_next) end as ids) i
    where id = v.id returning bookings.* into v;
    perform app.plan_booking(v);
    -- What was only asked for still needs an answer, now from somebody else.
    perform app.tell_of_booking(v, case v.status when 'pending' then 'requested' else 'handed_on' end);
  end loop;
  for v_type in
    update public.meeting_types t set former_owners = former_owners || created_by, former_slugs = former_slugs || slug, created_by = n.next
    from (select app.heir_of(p_workspace_id, p_user_id) as next) n
    where t.workspace_id = p_workspace_id and t.created_by = p_user_id and n.next is not null returning t.*
  loop
    perform app.notify(v_type, 'handed_on', array[v_type.created_by], jsonb_build_object('notice', 'You take over an event type', 'message', v_type.title
      || case when exists (select from public.daymark_hours where user_id = v_type.created_by) then '' else '. Save your hours, or its guests find none.' end));
  end loop;
  perform set_config('app.actor', v_actor, true);
  delete from public.team_meeting_members h using public.meeting_types t where h.meeting_type_id = t.id and t.workspace_id = p_workspace_id and h.user_id = p_user_id;
  delete from public.daymark_team_members h using public.daymark_teams t where h.team_id = t.id and t.workspace_id = p_workspace_id and h.user_id = p_user_id;
end $$;

create or replace function app.host_leaves() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if (tg_op = 'DELETE' or new.role = 'guest') and exists (select from public.workspaces where id = old.workspace_id) then
    perform app.hand_on_bookings(old.workspace_id, old.user_id);
  end if;
  return null;
end $$;

-- An account's places in workspaces end after its bookings, so these are handed on before.
create or replace function app.see_off_host() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.hand_on_bookings(workspace_id, old.id) from public.workspace_members where user_id = old.id;
  return old;
end $$;

-- What the list can be narrowed to.
create or replace function public.booking_choices(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'types', (
      select coalesce(jsonb_agg(jsonb_build_object('id', t.id, 'title', t.title, 'color', t.color) order by t.title), '[]') from public.meeting_types t
      where t.id in (select meeting_type_id from public.bookings where workspace_id = p_workspace_id and host_ids @> array[(select auth.uid())])),
    'emails', (
      select coalesce(jsonb_agg(guest_email order by guest_email), '[]') from (
        select guest_email from public.bookings where workspace_id = p_workspace_id and host_ids @> array[(select auth.uid())]
        group by 1 order by max(starts_at) desc limit 500) e))
$$;
select app.offer('public.booking_choices(uuid)', 'authenticated');

-- Of the caller's own bookings in so many days up to now, by their own clock.
create or replace function public.booking_figures(p_workspace_id uuid, p_days int, p_zone text) returns jsonb language sql stable set search_path = '' as $$
  with own as materialized (
    select title, status, starts_at, ends_at, created_at, (starts_at at time zone p_zone) as at, created_at > now() - make_interval(days => p_days) as is_new
    from public.bookings b where workspace_id = p_workspace_id and host_ids @> array[(select auth.uid())]
      and created_at > now() - make_interval(days => 2 * p_days)
  ), new as (select * from own where is_new)
  select jsonb_build_object(
    'total', (select count(*) from new), 'totalBefore', (select count(*) from own where not is_new),
    -- However long ago they were booked.
    'upcoming', (select count(*) from public.bookings where workspace_id = p_workspace_id and host_ids @> array[(select auth.uid())] and status = 'confirmed' and starts_at > now()),
    'confirmed', (select count(*) from new where status in ('confirmed', 'no_show')), 'cancelled', (select count(*) from new where status in ('cancelled', 'rejected', 'expired')),
    'noShows', (select count(*) from new where status = 'no_show'),
    'minutes', (select coalesce(sum(extract(epoch from ends_at - starts_at) / 60), 0)::int from new where status = 'confirmed'),
    'leadHours', (select coalesce(round(avg(extract(epoch from starts_at - created_at) / 3600)), 0) from new),
    'grid', (
      select jsonb_agg(counts order by d) from (
        select d, jsonb_agg(coalesce(n, 0) order by h) as counts
        from generate_series(0, 6) d cross join generate_series(0, 11) h left join (
          select extract(dow from at) as day, floor(extract(hour from at) / 2) as hour, count(*) as n from new where status not in ('cancelled', 'rejected', 'expired') group by 1, 2) c
          on c.day = d and c.hour = h
        group by d) g),
    'types', (select coalesce(jsonb_agg(jsonb_build_object('name', title, 'count', n) order by n desc), '[]') from (select title, count(*) as n from new group by 1 order by 2 desc limit 10) t),
    'days', (
      select jsonb_agg(jsonb_build_object('day', d::date, 'count', coalesce(n, 0)) order by d)
      from generate_series((now() at time zone p_zone)::date - p_days + 1, (now() at time zone p_zone)::date, interval '1 day') d
        left join (select (created_at at time zone p_zone)::date as day, count(*) as n from new group by 1) c on c.day = d::date))
$$;
select app.offer('public.booking_figures(uuid,int,text)', 'authenticated');

-- A webhook's secret is written and never read.
create or replace function app.take_workflow_secret() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.workflow_type = 'webhook' then
    new.secret := case when new.config ? 'secret' and new.config ->> 'secret' <> '' then new.config ->> 'secret'
      when new.config -> 'has_secret' = 'false' then null when tg_op = 'UPDATE' then old.secret end;
    -- It went to whom it was for, and goes nowhere else.
    if tg_op = 'UPDATE' and new.secret = old.secret and new.config ->> 'url' is distinct from old.config ->> 'url' and coalesce(new.config ->> 'secret', '') = ''
      and lower(substring(new.config ->> 'url' from '^[^:]+://[^/?#]*')) is distinct from lower(substring(old.config ->> 'url' from '^[^:]+://[^/?#]*')) then
      new.secret := null;
    end if;
    new.config := (new.config - 'secret') || jsonb_build_object('has_secret', new.secret is not null);
  end if;
  if coalesce(new.config ->> 'url', '') <> '' and new.config ->> 'url' !~* '^https?://[^\s]+$' or coalesce(new.config ->> 'redirect_url', '') <> '' and new.config ->> 'redirect_url' !~* '^https?://[^\s]+$' then
    raise exception 'An address begins with https://.' using errcode = '23514';
  end if;
  if tg_op = 'UPDATE' then new.workflow_type := old.workflow_type; end if;
  return new;
end $$;

-- Whether that many people come by from one connection, or a program that tries again and again.
create or replace function public.let_booking_guest(p_about text, p_visitor text, p_most int) returns boolean
language sql security definer set search_path = '' as $$
  select app.let_visitor('daymark ' || p_about, p_visitor, p_most)
$$;
select app.offer('public.let_booking_guest(text,text,int)', 'service_role');

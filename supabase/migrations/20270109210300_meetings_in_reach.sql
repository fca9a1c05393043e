-- A meeting "at infinity", or in the year 12000, has no hour that anything can write: it kept the reminders of all workspaces from
-- going out, and its people from being booked.
delete from public.workspace_meetings
where starts_at < '1900-01-01' or ends_at >= '2200-01-01' or recurrence_end_date not between '1900-01-01' and '2200-01-01';
alter table public.workspace_meetings add constraint in_reach check (
  starts_at >= '1900-01-01' and ends_at < '2200-01-01' and recurrence_end_date between '1900-01-01' and '2200-01-01');
update public.gatheron_recordings set recorded_at = created_at where not isfinite(recorded_at);
alter table public.gatheron_recordings add check (isfinite(recorded_at));
update public.gatheron_action_items set due_date = null where not isfinite(due_date);
alter table public.gatheron_action_items add check (isfinite(due_date));

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
  if p_status = 'confirmed' then perform app.plan_booking(v); end if;
  -- Somebody came after all: nobody needs a letter about that.
  if p.status = 'no_show' then return true; end if;
  perform app.tell_of_booking(v, case p_status when 'confirmed' then 'created' else p_status end, p_by);
  return true;
end $$;

create or replace function app.page_to_book_again(p public.bookings) returns text language sql stable security definer set search_path = '' as $$
  select '/book/' || o.username || '/' || t.slug from public.meeting_types t join public.profiles o on o.user_id = t.created_by
  where t.id = p.meeting_type_id and t.is_active
$$;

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

create or replace function app.guest_wants_mail(p public.bookings) returns boolean language sql stable security definer set search_path = '' as $$
  select coalesce((
    select notify_as_guest from public.daymark_notification_preferences n join auth.users u on u.id = n.user_id where lower(u.email) = p.guest_email), true)
$$;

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

create or replace function app.is_free_for(p_user_id uuid, p public.bookings) returns boolean language sql stable security definer set search_path = '' as $$
  select not exists (
      select from public.bookings where host_ids @> array[p_user_id] and status in ('pending', 'confirmed') and starts_at < p.ends_at and ends_at > p.starts_at)
    and not exists (
      select from public.daymark_busy_times b join public.daymark_connections c on c.id = b.connection_id
      where b.user_id = p_user_id and c.sync_enabled and b.starts_at < p.ends_at and b.ends_at > p.starts_at)
    and not exists (
      select from public.daymark_out_of_office a left join public.daymark_settings s on s.user_id = a.user_id
      where a.user_id = p_user_id and (p.starts_at at time zone coalesce(s.timezone, 'UTC'))::date between a.start_date and a.end_date)
$$;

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
      where t.id = v.meeting_type_id and h <> p_user_id and h <> all (v.host_ids) and app.is_free_for(h, v)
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

create or replace function app.people_of_meeting() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' or new.timezone <> old.timezone then perform app.require_zone(new.timezone); end if;
  new.people := array(select distinct id from unnest(app.people_named(new.workspace_id, coalesce(new.description, '')) || new.created_by) id where id is not null);
  -- Another hour is told of anew.
  if tg_op = 'UPDATE' and (new.starts_at, new.reminder_minutes) is distinct from (old.starts_at, old.reminder_minutes) then new.reminded_until := null; end if;
  return new;
end $$;

create or replace function app.type_for_guests(t public.meeting_types) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('id', t.id, 'slug', t.slug, 'title', t.title, 'description', t.description, 'color', t.color,
    'duration_minutes', t.duration_minutes, 'available_durations', t.available_durations, 'location_type', t.location_type,
    'location_details', case when t.location_type = 'in_person' then t.location_details else '' end,
    'requires_confirmation', t.requires_confirmation, 'max_days_ahead', t.max_days_ahead,
    'max_attendees', case when t.is_group_booking then t.max_attendees else 11 end, 'allowed_timezones', t.allowed_timezones,
    'questions', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'built_in', built_in, 'label', label, 'question_type', question_type,
        'is_required', is_required, 'placeholder', placeholder, 'options', options) order by display_order, id), '[]')
      from public.meeting_type_questions where meeting_type_id = t.id))
$$;

create or replace function app.guard_recording() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    -- Whoever names a colleague's file would open it.
    if new.file_url not like auth.uid() || '/%' or new.file_url ~ '(^|/)\.\.(/|$)' then
      raise exception 'A recording is made of a file that you have stored yourself.' using errcode = '42501';
    end if;
    new.status := 'uploaded';
    new.deleted_at := null;
    new.problem := null;
  else
    if (new.file_url, new.file_size, new.status, new.deleted_at, new.problem, new.recorded_at, new.duration_seconds)
      is distinct from (old.file_url, old.file_size, old.status, old.deleted_at, old.problem, old.recorded_at, old.duration_seconds) then
      raise exception 'This is changed by its own commands.' using errcode = '42501';
    end if;
    if (new.is_private, new.is_archived) is distinct from (old.is_private, old.is_archived) and old.created_by is distinct from auth.uid() then
      raise exception 'Only whoever recorded this says who hears it.' using errcode = '42501';
    end if;
  end if;
  if new.folder_id is not null and not exists (select from public.gatheron_folders where id = new.folder_id and workspace_id = new.workspace_id)
    or new.meeting_id is not null and not exists (select from public.workspace_meetings where id = new.meeting_id and workspace_id = new.workspace_id) then
    raise exception 'This belongs to another workspace.' using errcode = '42501';
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger known_zone before insert on public.daymark_settings for each row when (new.timezone is not null) execute function app.daymark_count_setting();
-- Whoever is busy is worked out, also where somebody writes the people themselves.
create or replace trigger of_people before insert or update of description, created_by, timezone, starts_at, reminder_minutes, people on public.workspace_meetings
  for each row execute function app.people_of_meeting();

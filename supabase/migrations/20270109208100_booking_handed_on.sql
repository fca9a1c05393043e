-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.tell_of_booking(p public.bookings, p_event text, p_by text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_data constant jsonb := jsonb_build_object('id', p.id, 'event_type', p.title, 'status', p.status, 'starts_at', p.starts_at, 'ends_at', p.ends_at,
    'location', p.location, 'meeting_url', p.meeting_url, 'cancellation_reason', p.cancellation_reason, 'reschedule_count', p.reschedule_count);
begin
  perform public.schedule_work('daymark-letters',
    jsonb_build_object('booking_id', p.id, 'sequence', p.sequence, 'event', p_event, 'by_guest', p_by is not null, 'starts_at', p.starts_at),
    now(), p_event || ' ' || p.id || ' ' || p.sequence);
  perform app.happened(p, p_event, p.host_ids, jsonb_build_object('by', p_by, 'notice', case p_event
    when 'created' then 'New booking' when 'requested' then 'Somebody asks for a meeting' when 'rescheduled' then 'Booking moved'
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

create or replace function app.tell_host() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_details constant jsonb := '{"notice": "Guests can book you now"}';
begin
  if tg_argv[0] = 'meeting_type_id' then
    perform app.notify(t, 'hosting', array[new.user_id], v_details) from public.meeting_types t where id = (to_jsonb(new) ->> 'meeting_type_id')::uuid;
  else
    perform app.notify(t, 'hosting', array[new.user_id], v_details) from public.daymark_teams t where id = (to_jsonb(new) ->> 'team_id')::uuid;
  end if;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger told after insert on public.team_meeting_members for each row execute function app.tell_host('meeting_type_id');
create trigger told after insert on public.daymark_team_members for each row execute function app.tell_host('team_id');
select app.keep_history('public.meeting_types', 'daymark/types', 'event type', 'title', 'types'),
  app.keep_history('public.daymark_teams', 'daymark/teams', 'team', 'name', 'teams');

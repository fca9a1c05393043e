-- Court dates, deadlines and steps of matters. A date is what the clock shows at the court.

create or replace function app.juriva_complete_event() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.title := trim(new.title);
  new.zone := coalesce(nullif(new.zone, ''), app.workspace_zone(new.workspace_id));
  begin
    -- Without an hour, the whole day is left.
    new.due_at := case when new.start_time is null then (new.starts_on + 1)::timestamp else new.starts_on + new.start_time end at time zone new.zone;
  exception when invalid_parameter_value then
    raise exception 'There is no time zone "%".', new.zone using errcode = '23514', detail = 'zone';
  end;
  new.remind_at := case when new.done_at is null then app.juriva_next_reminder(new, now()) end;
  return new;
end $$;

-- At seven in the morning, at the court, as many days before as the practice wants.
create or replace function app.juriva_next_reminder(p_event public.juriva_events, p_after timestamptz) returns timestamptz
language sql stable security definer set search_path = '' as $$
  select min(at) from regexp_matches(app.juriva_setting(p_event.workspace_id, 'reminders.days'), '\d{1,3}', 'g') d,
    lateral (select (p_event.starts_on - d[1]::int + time '07:00') at time zone p_event.zone as at) a
  where at > p_after and at < p_event.due_at
$$;

-- What is late, and what is due within a week. Closing a matter settles its dates, but not those that were entered for its end, such as
-- the last bill.
create or replace function app.juriva_count_dates(p_workspace_id uuid) returns table (late int, due_soon int) language sql stable set search_path = '' as $$
  select count(*) filter (where due_at < now())::int,
    count(*) filter (where due_at >= now() and starts_on <= (select app.workspace_day(p_workspace_id)) + 7)::int
  from public.juriva_events e left join public.juriva_matters m on m.id = e.matter_id
  where e.workspace_id = p_workspace_id and e.done_at is null and e.due_at < now() + interval '10 days'
    and (m.status is distinct from 'closed' or e.created_at >= m.closed_on::timestamp at time zone e.zone)
$$;

-- The next dates of all matters, after what has been late for less than a week.
create or replace function public.juriva_coming_dates(p_workspace_id uuid, p_limit int) returns setof public.juriva_events
language sql stable set search_path = '' as $$
  select e.* from public.juriva_events e left join public.juriva_matters m on m.id = e.matter_id
  where e.workspace_id = p_workspace_id and e.done_at is null and e.due_at >= now() - interval '7 days'
    and (m.status is distinct from 'closed' or e.created_at >= m.closed_on::timestamp at time zone e.zone)
  order by e.due_at, e.id limit least(p_limit, 100)
$$;
select app.offer('public.juriva_coming_dates(uuid,integer)', 'authenticated');

create or replace function app.juriva_plan_reminders() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.wake_work('juriva-remind', min(remind_at)) from new_rows;
  return null;
end $$;

create or replace function public.juriva_remind() returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.juriva_events;
  v_matter public.juriva_matters;
begin
  for v in select * from public.juriva_events where remind_at <= now() order by remind_at limit 500 for update skip locked loop
    select * into v_matter from public.juriva_matters where id = v.matter_id;
    -- Closing a matter settles its dates, but not those that were entered for its end, such as the last bill.
    if v_matter.id is null or v_matter.status <> 'closed' or v.created_at >= v_matter.closed_on::timestamp at time zone v.zone then
      -- What ended while nothing ran is told as missed, and not as still to come.
      perform app.notify(v, 'due', array[app.juriva_first_here(v.workspace_id, v.owner_id, v_matter.responsible_id, v.created_by)], jsonb_build_object(
        'severity', case when v.is_urgent or v.starts_on <= (now() at time zone v.zone)::date then 'critical' else 'warning' end,
        'notice', case when v.due_at <= now() then format('“%s” was due on %s', v.title, app.written_day(v.starts_on))
          else format('“%s” is on %s%s', v.title, app.written_day(v.starts_on), coalesce(to_char(v.start_time, '" at "HH24:MI'), '')) end,
        'message', concat_ws(' · ', v_matter.matter_number, v_matter.title, v.location)));
    end if;
    -- The next one is worked out with each change.
    update public.juriva_events set remind_at = null where id = v.id;
  end loop;
  perform app.wake_work('juriva-remind', (select min(remind_at) from public.juriva_events));
end $$;
select app.offer('public.juriva_remind()', 'service_role');

-- Other days for reminders hold for what is still to come.
create or replace function app.juriva_follow_settings() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.juriva_events set starts_on = starts_on where workspace_id = coalesce(new.workspace_id, old.workspace_id) and done_at is null and due_at > now();
  return null;
end $$;

create or replace function app.juriva_tell_of_event() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'added', array[new.owner_id], '{"notice": "A date was entered for you"}');
  elsif tg_op = 'DELETE' then
    if exists (select from public.workspaces where id = old.workspace_id) then perform app.happened(old, 'deleted'); end if;
  elsif new.done_at is distinct from old.done_at then
    perform app.happened(new, case when new.done_at is null then 'reopened' else 'done' end);
  else
    perform app.happened(new, 'moved', array[new.owner_id], app.changes(old, new, 'starts_on', 'start_time', 'zone') || '{"notice": "A date was moved"}');
  end if;
  return null;
end $$;

-- Dates, conflicts and messages come by mail as well where the practice wants that, a few minutes later: who reads them at once
-- needs no letter.
create or replace function app.juriva_mail_notice() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.event in ('due', 'found', 'message', 'failed') and app.juriva_setting(new.workspace_id, 'reminders.mail') = 'true' then
    perform public.schedule_work('juriva-notice-mail', jsonb_build_object('notice_id', new.id), now() + interval '3 minutes');
  end if;
  return null;
end $$;

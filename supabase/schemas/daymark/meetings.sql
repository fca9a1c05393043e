-- Meetings of a workspace. A series is one row; src/lib/booking says when it takes place.

create or replace function app.people_of_meeting() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' or new.timezone <> old.timezone then perform app.require_zone(new.timezone); end if;
  -- Who has another name by now is still meant, as long as nobody writes anew who comes.
  new.people := array(select distinct id from unnest(new.created_by || case
    when tg_op = 'UPDATE' and new.description is not distinct from old.description then array_remove(old.people, old.created_by)
    else app.people_named(new.workspace_id, coalesce(new.description, '')) end) id where id is not null);
  -- Another hour is told of anew.
  if tg_op = 'UPDATE' and (new.starts_at, new.reminder_minutes) is distinct from (old.starts_at, old.reminder_minutes) then new.reminded_until := null; end if;
  return new;
end $$;

create or replace function app.meeting_changed() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.daymark_touch(case when tg_op <> 'INSERT' then old.people else '{}' end || case when tg_op <> 'DELETE' then new.people else '{}' end);
  if tg_op <> 'DELETE' then
    if new.reminder_minutes is not null and new.reminded_until is null then perform app.wake_work('meeting-reminders'); end if;
    if tg_op = 'INSERT' then perform app.happened(new, 'planned', new.people);
    else
      if (new.starts_at, new.recurrence_type) is distinct from (old.starts_at, old.recurrence_type) then
        perform app.happened(new, 'moved', array(select unnest(new.people) intersect select unnest(old.people)));
      end if;
      -- Whoever is asked to come later on hears of it like the others.
      perform app.notify(new, 'planned', array(select unnest(new.people) except select unnest(old.people)));
    end if;
  elsif (old.ends_at > now() or old.recurrence_type <> 'none' and coalesce(old.recurrence_end_date >= now()::date, true)) and exists (select from public.workspaces where id = old.workspace_id) and not app.is_quiet() then
    -- Or they would sit there alone. It names no record: whoever may not read one gets no notice of it, and this one is gone.
    insert into public.notices (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids)
    select user_id, workspace_id, 'daymark', 'deleted', 'A meeting is cancelled', old.title, 'info', 'schedule', 'workspace_meetings', '{}'
    from public.workspace_members where workspace_id = old.workspace_id and user_id = any (old.people) and user_id is distinct from auth.uid() and role <> 'guest';
  end if;
  return null;
end $$;

-- Meetings of which somebody is to be reminded, a thousand at a time: one team's many series keep no other one waiting.
create or replace function public.meetings_to_remind(p_after uuid default null) returns setof public.workspace_meetings
language sql stable security definer set search_path = '' as $$
  select * from public.workspace_meetings
  where (p_after is null or id > p_after) and reminder_minutes is not null and (recurrence_type = 'none' and starts_at > now() and reminded_until is null
    or recurrence_type <> 'none' and coalesce(recurrence_end_date >= now()::date - 1, true))
  order by id limit 1000
$$;
select app.offer('public.meetings_to_remind(uuid)', 'service_role');

create or replace function public.remind_of_meeting(p_id uuid, p_starts_at timestamptz, p_when text) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.workspace_meetings;
begin
  update public.workspace_meetings set reminded_until = p_starts_at where id = p_id and coalesce(reminded_until < p_starts_at, true) returning * into v;
  if found then perform app.notify(v, 'soon', v.people, jsonb_build_object('notice', v.title, 'message', p_when, 'place', 'schedule')); end if;
end $$;
select app.offer('public.remind_of_meeting(uuid,timestamp with time zone,text)', 'service_role');

create or replace function public.plan_reminders(p_at timestamptz) returns void language sql security definer set search_path = '' as $$
  select app.wake_work('meeting-reminders', p_at)
$$;
select app.offer('public.plan_reminders(timestamp with time zone)', 'service_role');

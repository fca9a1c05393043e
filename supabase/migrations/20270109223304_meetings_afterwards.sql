-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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

create or replace function public.gatheron_care() returns void language sql security definer set search_path = '' as $$
  -- What was tried for the last time says so, instead of being at it for ever.
  select public.settle_recording(id, 'failed', 'It was tried several times. Please try again later.') from public.gatheron_recordings r
  where status in ('processing', 'transcribing') and deleted_at is null and not exists (
    select from public.due_work where kind = 'gatheron-transcribe' and status in ('waiting', 'running') and payload ->> 'recording_id' = r.id::text);
  delete from public.gatheron_recordings where id in (
    select id from public.gatheron_recordings where deleted_at < now() - interval '1 day' order by deleted_at limit 50);
  -- Somebody has cleared out hundreds: they don't wait for the next hours.
  select public.schedule_work('gatheron-care') where exists (select from public.gatheron_recordings where deleted_at < now() - interval '1 day')
$$;

select app.offer('public.gatheron_care()', 'service_role');

create or replace function public.gatheron_insights(p_workspace_id uuid, p_days int) returns jsonb language sql stable set search_path = '' as $$
  with heard as materialized (
    select t.id, r.id as recording_id, r.recorded_at, r.duration_seconds from public.gatheron_transcripts t join public.gatheron_recordings r on r.id = t.recording_id
    where r.workspace_id = p_workspace_id and not r.is_archived and r.recorded_at > now() - make_interval(days => p_days))
  select jsonb_build_object(
    'recordings', (select count(*) from heard), 'seconds', (select coalesce(sum(duration_seconds), 0) from heard),
    'sentiment', (select coalesce(jsonb_object_agg(sentiment, n), '{}') from (select sentiment, count(*) as n from public.gatheron_sentiment where transcript_id in (select id from heard) group by 1) s),
    'topics', (select coalesce(jsonb_agg(jsonb_build_object('name', name, 'count', n) order by n desc, name), '[]') from (
      select min(topic) as name, count(distinct transcript_id) as n from public.gatheron_topics where transcript_id in (select id from heard) group by lower(topic) order by 2 desc, 1 limit 15) t),
    'speakers', (select coalesce(jsonb_agg(jsonb_build_object('name', speaker, 'seconds', seconds) order by seconds desc), '[]') from (
      select speaker, round(sum(end_time - start_time)) as seconds from public.gatheron_segments where speaker <> '' and transcript_id in (select id from heard) group by 1 order by 2 desc limit 15) s),
    'weeks', (select coalesce(jsonb_agg(jsonb_build_object('week', week, 'hours', hours) order by week), '[]') from (
      select date_trunc('week', recorded_at at time zone app.workspace_zone(p_workspace_id))::date as week, round(sum(coalesce(duration_seconds, 0)) / 3600.0, 1) as hours from heard group by 1) w))
$$;

select app.offer('public.gatheron_insights(uuid,int)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

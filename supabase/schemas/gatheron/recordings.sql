-- Recordings, and who hears them. File, text, search, tasks and figures follow this one rule: members hear all of their
-- workspace, but for those that their author keeps, and what is deleted is gone at once for everybody.

create or replace function app.recordings_shared_with_me() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(recording_id), '{}') from public.gatheron_shared_recordings
  where shared_with_email = app.my_email() and is_active and coalesce(expires_at > now(), true)
$$;

-- Those that the caller looks after: their own, and as an admin all that members hear.
create or replace function app.my_recordings() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.gatheron_recordings
  where deleted_at is null and (created_by = auth.uid() and workspace_id = any ((select app.my_workspaces())::uuid[]) or not is_private and workspace_id = any ((select app.my_workspaces('admin'))::uuid[]))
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
    or new.meeting_id is not null and not exists (select from public.workspace_meetings where id = new.meeting_id and workspace_id = new.workspace_id)
    -- Only its hosts know a booking; colleagues who rename the recording leave it as it is.
    or new.booking_id is not null and (tg_op = 'INSERT' or new.booking_id is distinct from old.booking_id)
      and not exists (select from public.bookings where id = new.booking_id and workspace_id = new.workspace_id) then
    raise exception 'This belongs to another workspace.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.tell_of_recording() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.happened(new, 'recorded');
  return null;
end $$;

-- Files lie under "<workspace>/gatheron/<whose>/…".
create or replace function app.may_use_recorded_files(p_paths text[], p_write boolean) returns boolean language sql stable security definer set search_path = '' as $$
  select coalesce(bool_and(split_part(path, '/', 3) = auth.uid()::text and not (p_write and exists (
      select from public.gatheron_recordings where file_url = substr(path, length(split_part(path, '/', 1)) + 11)))
    or not p_write and exists (
      select from public.gatheron_recordings r
      where r.workspace_id = app.as_id(split_part(path, '/', 1)) and r.file_url = substr(path, length(split_part(path, '/', 1)) + 11)
        and r.deleted_at is null and (not r.is_private or r.created_by = auth.uid() or r.id = any (app.recordings_shared_with_me())))), false)
  from unnest(p_paths) path
$$;

-- Gone for everybody at once, and for good after a day: voice, text and all.
create or replace function public.delete_recordings(p_ids uuid[]) returns int language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  update public.gatheron_recordings set deleted_at = now() where id = any (p_ids) and id = any ((select app.my_recordings())::uuid[]);
  get diagnostics v_count = row_count;
  return v_count;
end $$;
select app.offer('public.delete_recordings(uuid[])', 'authenticated');

-- What somebody kept to themselves goes to whoever runs the workspace once they leave: nobody else could open or delete it.
create or replace function app.hand_on_recordings(p_workspace_id uuid, p_author_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.gatheron_recordings set created_by = app.heir_of(p_workspace_id, p_author_id)
  where workspace_id = p_workspace_id and created_by = p_author_id and is_private
$$;

create or replace function app.recorder_leaves() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' or new.role = 'guest' then perform app.hand_on_recordings(old.workspace_id, old.user_id); end if;
  return null;
end $$;

-- An account's places in workspaces end after its recordings have lost it, so these are handed on before.
create or replace function app.see_off_recorder() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.hand_on_recordings(workspace_id, old.id) from public.workspace_members where user_id = old.id;
  return old;
end $$;

-- What the caller can bring back, the latest first.
create or replace function public.deleted_recordings(p_workspace_id uuid) returns table (id uuid, title text, duration_seconds int, deleted_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select r.id, r.title, r.duration_seconds, r.deleted_at from public.gatheron_recordings r
  where r.workspace_id = p_workspace_id and r.deleted_at is not null
    and (r.created_by = auth.uid() and r.workspace_id = any (app.my_workspaces()) or not r.is_private and r.workspace_id = any (app.my_workspaces('admin')))
  order by r.deleted_at desc, r.id limit 200
$$;
select app.offer('public.deleted_recordings(uuid)', 'authenticated');

create or replace function public.restore_recordings(p_ids uuid[]) returns int language plpgsql security definer set search_path = '' as $$
declare
  v_count int;
  v_begun int;
begin
  with back as (
    update public.gatheron_recordings set deleted_at = null
    where id = any (p_ids) and deleted_at is not null
      and (created_by = auth.uid() and workspace_id = any (app.my_workspaces()) or not is_private and workspace_id = any (app.my_workspaces('admin')))
    returning id, status
  )
  -- What was being written down stopped with the recording, and goes on with it.
  select count(*), count(case when status in ('processing', 'transcribing') then
    public.schedule_work('gatheron-transcribe', jsonb_build_object('recording_id', id, 'user_id', auth.uid(), 'lane', id)) end)
  into v_count, v_begun from back;
  return v_count;
end $$;
select app.offer('public.restore_recordings(uuid[])', 'authenticated');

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

create or replace function app.plan_gatheron_care() returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('gatheron-care', '{}', date_trunc('hour', now()) + interval '1 hour 5 minutes', 'care ' || date_trunc('hour', now()))
$$;

create or replace function app.remove_recorded_files() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('gatheron-remove-files', jsonb_build_object('paths', array_agg(workspace_id || '/gatheron/' || file_url)))
  from gone having count(*) > 0;
  return null;
end $$;

create or replace function app.guard_recording_share() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and (new.recording_id, new.shared_with_email, new.is_public) is distinct from (old.recording_id, old.shared_with_email, old.is_public) then
    raise exception 'Share it anew instead.' using errcode = '42501';
  end if;
  if new.shared_with_email is not null and not exists (
    select from public.gatheron_recordings r join public.workspace_members m on m.workspace_id = r.workspace_id join auth.users u on u.id = m.user_id
    where r.id = new.recording_id and lower(u.email) = new.shared_with_email) then
    raise exception 'Nobody in this workspace has this address. Make a link for people outside.' using errcode = '23514';
  end if;
  return new;
end $$;

create or replace function app.guard_action_item() returns trigger language plpgsql set search_path = '' as $$
begin
  new.updated_at := now();
  if new.status is distinct from old.status and new.completed_at is not distinct from old.completed_at then
    new.completed_at := case new.status when 'done' then now() end;
  end if;
  new.is_touched := true;
  return new;
end $$;

-- What people have put right or thrown away was heard wrong, and doesn't come back when the recording is read anew.
create or replace function app.remember_heard_item() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into app.gatheron_heard_items (recording_id, heard)
  select old.recording_id, app.name_key(old.text) where exists (select from public.gatheron_recordings where id = old.recording_id)
  on conflict do nothing;
  return null;
end $$;

-- The figures above the library, by the reader's own clock.
create or replace function public.gatheron_stats(p_workspace_id uuid, p_week_start timestamptz) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object('meetingsThisWeek', count(*) filter (where created_at >= p_week_start), 'seconds', coalesce(sum(duration_seconds), 0), 'totalRecordings', count(*),
    'actionItemsPending', (
      select count(*) from public.gatheron_action_items i join public.gatheron_recordings r on r.id = i.recording_id
      where r.workspace_id = p_workspace_id and not r.is_archived and i.status in ('pending', 'in_progress')))
  from public.gatheron_recordings where workspace_id = p_workspace_id and not is_archived
$$;
select app.offer('public.gatheron_stats(uuid,timestamp with time zone)', 'authenticated');

-- A guest's hour, of which only its hosts know more than that it was recorded.
alter table public.gatheron_recordings add column booking_id uuid references public.bookings (id) on delete set null;
create index on public.gatheron_recordings (booking_id) where booking_id is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
set check_function_bodies = on;
-- End of the functions.

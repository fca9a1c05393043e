-- A guest's hour, of which only its hosts know more than that it was recorded.
alter table public.gatheron_recordings add column booking_id uuid references public.bookings (id) on delete set null;
create index on public.gatheron_recordings (booking_id) where booking_id is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function inquira_do(uuid,text,jsonb);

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

create or replace function app.inquira_forget_answers() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.history h using gone g where h.record_id = g.id and h.record_table = 'inquira_responses';
  return null;
end $$;

create or replace function app.inquira_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v public.inquira_responses;
  v_title text;
  v_known jsonb;
  v_project_id uuid;
  v_phone text;
  v_company text;
begin
  select * into v from public.inquira_responses where id = p_record_id;
  select title into v_title from public.inquira_forms where id = v.form_id;
  v_known := jsonb_build_object('form_name', v_title, 'name', nullif(v.respondent, '—'), 'email', v.email);
  case p_action
    when 'send_email' then
      v_known := v_known || jsonb_build_object('name', app.harmless(v.respondent), 'email', '');
      perform app.inquira_write(v, app.filled(p_settings ->> 'subject', v_known), app.filled(p_settings ->> 'message', v_known));
    when 'notify_team' then
      perform app.notify(v, 'rule', array(
        select auth.uid() union select user_id from public.inquira_members where workspace_id = v.workspace_id and owner_id = auth.uid()),
        jsonb_build_object('notice', app.filled(p_settings ->> 'message', v_known)));
    when 'create_task' then
      select id into v_project_id from public.workstep_projects where workspace_id = v.workspace_id and status = 'active' order by updated_at desc, id limit 1;
      if v_project_id is null then raise exception 'Workstep has no project yet that the task could go to.'; end if;
      insert into public.workstep_tasks (workspace_id, project_id, title, description, due_date, assignee_id, position)
      values (v.workspace_id, v_project_id, left(app.filled(p_settings ->> 'title', v_known), 1000), p_settings ->> 'description',
        app.workspace_day(v.workspace_id) + app.whole(p_settings ->> 'days'), auth.uid(), extract(epoch from now()));
    when 'add_contact' then
      if v.email is null then raise exception 'This answer names no email address.'; end if;
      select
        coalesce((
          select left(concat_ws(' ', p ->> 'countryCode', p ->> 'number'), 200)
          from jsonb_each(v.answers) a cross join lateral (select case when a.value ? 'countryCode' then a.value else a.value -> 'phone' end as p) n
          where jsonb_typeof(a.value) = 'object' and trim(p ->> 'number') <> '' limit 1), ''),
        coalesce((select left(a.value ->> 'company', 300) from jsonb_each(v.answers) a where jsonb_typeof(a.value) = 'object' and a.value ? 'company' limit 1), '')
      into v_phone, v_company;
      -- Whoever answers again says more of themselves, and nothing that is known is written over.
      update public.dealwright_contacts set phone = case phone when '' then v_phone else phone end, company = case company when '' then v_company else company end
      where workspace_id = v.workspace_id and deleted_at is null and lower(email) = lower(v.email)
        and (phone = '' and v_phone <> '' or company = '' and v_company <> '');
      insert into public.dealwright_contacts (workspace_id, name, email, phone, company)
      select v.workspace_id, left(coalesce(nullif(v.respondent, '—'), v.email), 200), v.email, v_phone, v_company
      where not exists (
        select from public.dealwright_contacts where workspace_id = v.workspace_id and deleted_at is null and lower(email) = lower(v.email));
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;

create or replace function public.inquira_do(p_response_id uuid, p_action text, p_settings jsonb default '{}') returns boolean
language plpgsql set search_path = '' as $$
declare v_is_known boolean;
begin
  if p_action <> all ('{create_task,add_contact}') or not exists (select from public.inquira_responses where id = p_response_id) then
    raise exception 'This answer is no longer here.' using errcode = 'PT404';
  end if;
  v_is_known := p_action = 'add_contact' and exists (
    select from public.dealwright_contacts c join public.inquira_responses r on r.workspace_id = c.workspace_id and lower(r.email) = lower(c.email)
    where r.id = p_response_id and c.deleted_at is null);
  perform app.inquira_act(p_response_id, p_action, p_settings, '{}');
  return not v_is_known;
end $$;

select app.offer('public.inquira_do(uuid,text,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger forget_answers after delete on public.inquira_responses referencing old table as gone
  for each statement execute function app.inquira_forget_answers();
-- Those who were deleted before.
delete from public.history where record_table = 'inquira_responses' and is_gone;

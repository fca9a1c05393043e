-- Which version an investor read; unknown of earlier visits.
alter table public.capitra_room_visits add column version int;

-- A guest's hour, of which only its hosts know more than that it was recorded.
alter table public.gatheron_recordings add column booking_id uuid references public.bookings (id) on delete set null;
create index on public.gatheron_recordings (booking_id) where booking_id is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.retention_reach(inkseal_retention_policies,uuid);

drop function inkseal_retention_preview(uuid);

drop function inquira_do(uuid,text,jsonb);

create or replace function public.capitra_open_room(p_link_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.capitra_room_links;
  v_round public.capitra_rounds;
  v_reader public.capitra_investors;
begin
  select * into strict v from public.capitra_room_links where id = p_link_id;
  v_reader := app.capitra_reader(v);
  if v_reader.id is null then raise exception 'This data room is closed.' using errcode = 'PT410'; end if;
  select * into strict v_round from public.capitra_rounds where id = v.round_id;
  update public.capitra_room_links set opened_at = coalesce(opened_at, now()) where id = v.id;
  return jsonb_build_object(
    'company', coalesce(nullif(v_round.details ->> 'company', ''), (select name from public.workspaces where id = v.workspace_id)),
    'round', v_round.name,
    'reader', v_reader.name,
    'documents', (
      select coalesce(jsonb_agg(jsonb_build_object('id', d.id, 'name', d.name, 'category', d.category, 'size', d.file_size,
        'version', d.version, 'access', d.access, 'is_open', app.capitra_may_open(v, d),
        -- Refused ones, too: to ask once more would reach nobody.
        'is_asked', exists (select from public.capitra_room_requests where document_id = d.id and investor_id = v.investor_id))
        order by d.category, d.name, d.id), '[]')
      from app.capitra_room_documents(v) d));
end $$;

select app.offer('public.capitra_open_room(uuid)', 'service_role');

create or replace function public.capitra_open_document(p_link_id uuid, p_document_id uuid, p_action text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_link public.capitra_room_links;
  v public.capitra_documents;
  v_investor public.capitra_investors;
  v_is_first boolean;
begin
  select * into strict v_link from public.capitra_room_links where id = p_link_id;
  select * into v from app.capitra_room_documents(v_link) d where d.id = p_document_id;
  if v.id is null or not app.capitra_may_open(v_link, v) then return null; end if;
  select * into strict v_investor from public.capitra_investors where id = v_link.investor_id;
  -- A new version is another text, which they haven't read yet.
  v_is_first := not exists (
    select from public.capitra_room_visits where document_id = v.id and investor_id = v_investor.id and coalesce(version, 1) = v.version);
  -- Whoever loads a page again and again reads it once.
  if not exists (
    select from public.capitra_room_visits where document_id = v.id and investor_id = v_investor.id and action = p_action
      and version = v.version and created_at > now() - interval '10 minutes')
  then
    insert into public.capitra_room_visits (workspace_id, round_id, document_id, version, investor_id, link_id, action)
    values (v.workspace_id, v.round_id, v.id, v.version, v_investor.id, v_link.id, p_action);
  end if;
  if v_is_first then
    perform app.happened(v_investor, 'document_viewed', array[app.first_here(v.workspace_id, v_link.created_by)],
      jsonb_build_object('by', v_investor.name, 'notice', format('%s opened “%s”', v_investor.name, v.name) || case when v.version > 1 then format(', version %s', v.version) else '' end,
        'document', v.name));
  end if;
  return jsonb_build_object('path', v.workspace_id || '/capitra/' || v.file_key, 'file_name', v.file_name, 'file_type', v.file_type,
    'access', v.access, 'reader', v_investor.name, 'email', v_investor.email);
end $$;

select app.offer('public.capitra_open_document(uuid,uuid,text)', 'service_role');

create or replace function app.capitra_count_version() returns trigger language plpgsql set search_path = '' as $$
begin
  new.version := old.version + (new.file_key <> old.file_key)::int;
  return new;
end $$;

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
      order by n limit 1);
    if v_next is null and cardinality(v.host_ids) = 1 then v_next := app.heir_of(p_workspace_id, p_user_id); end if;
    if v_next is null and cardinality(v.host_ids) = 1 then continue; end if;
    update public.bookings set host_ids = ids, host_user_id = ids[1], sequence = sequence + 1,
      -- A link of the former host's own account opens to nobody else.
      meeting_url = case when ids[1] = host_user_id then meeting_url end
    from (select case when v_next is null then array_remove(v.host_ids, p_user_id) else array_replace(v.host_ids, p_user_id, v_next) end as ids) i
    where id = v.id returning bookings.* into v;
    perform app.plan_booking(v);
    perform app.tell_of_booking(v, 'handed_on');
  end loop;
  for v_type in
    update public.meeting_types t set former_owners = former_owners || created_by, created_by = n.next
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

create or replace function app.guard_agreement() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_signed boolean;
  v_is_admin boolean;
  v_paper text;
  -- Anyone who edits may file it, and an admin withdraw it or give it to someone else when a colleague is gone.
  v_open text[] := '{folder_id,tags,priority,updated_at}';
begin
  if tg_op = 'INSERT' then
    if new.owner_id <> auth.uid() then
      raise exception 'An agreement begins in the name of whoever makes it.' using errcode = '42501';
    end if;
    if new.status not in ('draft', 'sent', 'pending')
      or num_nonnulls(new.signed_file_url, new.completed_at, new.voided_at, new.sent_at) > 0 then
      raise exception 'An agreement begins as a draft.' using errcode = '42501';
    end if;
    return new;
  end if;
  v_is_signed := exists (
    select from public.inkseal_signers where document_id = old.id and status in ('signed', 'completed'));
  v_is_admin := old.workspace_id = any (app.my_workspaces('admin'));
  if tg_op = 'DELETE' then
    if app.is_held(old) then
      raise exception '“%” is under a legal hold and can’t be deleted.', old.title using errcode = '42501';
    elsif v_is_signed and not v_is_admin then
      raise exception 'Someone has signed this agreement. Only an admin can delete it.' using errcode = '42501';
    elsif app.is_on_its_way(old) and not v_is_admin and not app.is_own_agreement(old) then
      perform app.refuse_colleague(old);
    end if;
    v_paper := app.signed_paper(old);
    if v_paper is not null then
      raise exception '“%” is the signed copy of %, which has no other. Delete that first.', old.title, v_paper
        using errcode = 'PT409', detail = 'signed_paper';
    end if;
    return old;
  end if;
  if (app.is_on_its_way(old) or app.is_on_its_way(new)) and not app.is_own_agreement(old) then
    if v_is_admin and new.status in (old.status, 'voided') then
      v_open := v_open || '{owner_id,status,voided_at}';
    end if;
    if to_jsonb(new) - v_open is distinct from to_jsonb(old) - v_open then perform app.refuse_colleague(old); end if;
  end if;
  if new.document_type <> old.document_type and app.is_held(old) and not app.is_held(new) then
    raise exception '“%” is under a legal hold and keeps its type.', old.title using errcode = '42501';
  end if;
  if new.status = 'voided' and old.status <> 'voided' then new.voided_at := now(); end if;
  if (new.signed_file_url, new.completed_at, new.sent_at, new.workspace_id)
      is distinct from (old.signed_file_url, old.completed_at, old.sent_at, old.workspace_id)
    or new.voided_at is distinct from old.voided_at and new.status is not distinct from old.status
    or new.status <> old.status and not (
      old.status in ('draft', 'sent', 'pending') and new.status in ('sent', 'pending', 'voided')
      or old.status in ('in_progress', 'expired') and new.status = 'voided') then
    raise exception 'Only signing changes how far an agreement is signed.' using errcode = '42501';
  end if;
  if old.status <> 'draft' and (new.file_url, new.file_name, new.page_count)
      is distinct from (old.file_url, old.file_name, old.page_count) then
    raise exception 'This agreement was sent: its file stays as the signers saw it.' using errcode = '42501';
  end if;
  -- More time opens an expired agreement again.
  if old.status = 'expired' and new.status = 'expired' and new.expires_at is distinct from old.expires_at
    and coalesce(new.expires_at > now(), true) then
    new.status := case when v_is_signed then 'in_progress' else 'pending' end;
  end if;
  if v_is_signed and (new.title, new.signing_order) is distinct from (old.title, old.signing_order) then
    raise exception 'Someone has signed this agreement: it stays as it is.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function public.inkseal_retain(p_policy_id uuid, p_document_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_policy public.inkseal_retention_policies;
  v_document public.inkseal_documents;
  v_files text[] := '{}';
begin
  select * into v_policy from public.inkseal_retention_policies where id = p_policy_id and is_active for share;
  select * into v_document from public.inkseal_documents where id = p_document_id for update;
  if v_policy.id is null or not exists (
    select from app.retention_reach(v_policy, p_document_id) r where r.held_by is null) then return; end if;

  if v_policy.action = 'archive' then
    perform public.inkseal_archive(p_document_id);
  else
    select coalesce(array_agg(distinct path), '{}') into v_files from (
      select path from public.inkseal_file_digests where document_id = p_document_id
      union select split_part(split_part(file, '/inkseal-documents/', 2), '?', 1)
        from unnest(array[v_document.file_url, v_document.signed_file_url] || array(
          select file_url from public.inkseal_document_versions where document_id = p_document_id)) file) f
    -- Others may have been made from the same file.
    where path <> '' and not exists (
      select from public.inkseal_documents o where o.id <> p_document_id and o.workspace_id = v_document.workspace_id
        and (strpos(o.file_url, path) > 0 or strpos(o.signed_file_url, path) > 0))
      and not exists (select from public.inkseal_templates t
        where t.workspace_id = v_document.workspace_id and strpos(t.file_url, path) > 0)
      and path like v_document.workspace_id || '/%';
    if v_policy.action = 'delete' then
      delete from public.inkseal_documents where id = p_document_id;
    else
      update public.inkseal_signers set name = 'Signer ' || (order_position + 1), email = '', decline_reason = null,
        mail_error = null, stands_in_for = null
      where document_id = p_document_id;
      -- What ran by itself wrote to people, too, and keeps whom.
      update public.inkseal_workflow_step_results set output = null, error = null
      where run_id in (select id from public.inkseal_workflow_runs where document_id = p_document_id);
      update public.inkseal_workflow_runs set steps = '[]' where document_id = p_document_id and status <> 'running';
      update public.webhook_deliveries set payload = jsonb_build_object('agreement', jsonb_build_object('id', p_document_id)), error = null
      where app = 'inkseal' and workspace_id = v_document.workspace_id and payload #>> '{agreement,id}' = p_document_id::text;
      update public.due_work set payload = payload - '{email,signer}'::text[], last_error = null
      where payload ->> 'document_id' = p_document_id::text and status in ('done', 'failed');
      update public.inkseal_fields set value = null, default_value = null where document_id = p_document_id;
      delete from public.inkseal_signatures where document_id = p_document_id;
      delete from public.inkseal_signer_events where document_id = p_document_id;
      delete from public.inkseal_comments where document_id = p_document_id;
      delete from public.inkseal_annotations where document_id = p_document_id;
      delete from public.inkseal_document_versions where document_id = p_document_id;
      delete from public.inkseal_notifications where document_id = p_document_id;
      delete from public.inkseal_in_person_sessions where document_id = p_document_id;
      delete from public.inkseal_links where document_id = p_document_id;
      update public.inkseal_audit_trail set ip_address = null, user_agent = null, geolocation = null, metadata = '{}'
      where document_id = p_document_id;
      update public.inkseal_bulk_recipients set name = '', email = '', custom_fields = '{}' where document_id = p_document_id;
      update public.inkseal_documents set title = 'Anonymized agreement', description = null, message = null,
        file_url = null, signed_file_url = null, file_name = null, custom_fields = null where id = p_document_id;
    end if;
  end if;
  insert into public.inkseal_retention_events (workspace_id, policy_id, document_id, is_personal, document_title, outcome)
  values (v_policy.workspace_id, p_policy_id, p_document_id, v_document.is_personal,
    case when v_policy.action = 'anonymize' then 'Anonymized agreement' else v_document.title end,
    case v_policy.action when 'archive' then 'archived' when 'delete' then 'deleted' else 'anonymized' end)
  on conflict do nothing;
  if v_files <> '{}' then
    perform public.schedule_work('inkseal-remove-files', jsonb_build_object('paths', v_files));
  end if;
end $$;

select app.offer('public.inkseal_retain(uuid,uuid)', 'service_role');

create or replace function app.signed_paper(p_document public.inkseal_documents) returns text
language sql stable security definer set search_path = '' as $$
  select a.answer #>> '{}'
  from app.ask('signed_paper', jsonb_build_object('id', p_document.id, 'custom_fields', p_document.custom_fields)) a
  where p_document.status = 'completed' limit 1
$$;

create or replace function app.retention_reach(p_policy public.inkseal_retention_policies, p_document_id uuid default null)
returns table (id uuid, title text, status text, ended_at timestamptz, held_by text)
language sql stable set search_path = '' as $$
  select d.id, d.title, d.status, e.ended_at, case
    when app.is_held(d) then 'Under a legal hold'
    when p_policy.action <> 'archive' and d.status = 'completed' then 'The signed copy of ' || app.signed_paper(d) end
  from public.inkseal_documents d, lateral (select app.ended_at(d) as ended_at offset 0) e
  where d.workspace_id = p_policy.workspace_id and not p_policy.legal_hold
    and (p_document_id is null or d.id = p_document_id)
    and d.status in ('completed', 'voided', 'expired', 'declined')
    and (p_policy.document_types = '{}' or d.document_type = any (p_policy.document_types))
    and e.ended_at <= now() - interval '1 day' * p_policy.retention_days
    and not exists (select from public.inkseal_retention_events done where done.policy_id = p_policy.id
      and done.document_id = d.id and done.outcome in ('archived', 'deleted', 'anonymized'))
  order by 4, 1
$$;

create or replace function public.inkseal_retention_preview(p_policy_id uuid)
returns table (id uuid, title text, status text, ended_at timestamptz, held_by text)
language sql stable security definer set search_path = '' as $$
  select r.* from public.inkseal_retention_policies p, lateral app.retention_reach(p) r
  where p.id = p_policy_id and p.workspace_id = any ((select app.my_agreement_workspaces())::uuid[]) and r.id <> all ((select app.my_closed_agreements())::uuid[])
$$;

select app.offer('public.inkseal_retention_preview(uuid)', 'authenticated');

create or replace function public.inkseal_next_retained(p_policy_id uuid, p_most integer) returns setof uuid
language plpgsql security definer set search_path = '' as $$
declare v_policy public.inkseal_retention_policies;
begin
  select * into v_policy from public.inkseal_retention_policies where id = p_policy_id and is_active;
  if v_policy.id is null then return; end if;
  insert into public.inkseal_retention_events (workspace_id, policy_id, document_id, document_title, outcome, detail)
  select v_policy.workspace_id, p_policy_id, r.id, r.title, 'held', r.held_by
  from app.retention_reach(v_policy) r where r.held_by is not null on conflict do nothing;
  return query select r.id from app.retention_reach(v_policy) r where r.held_by is null limit p_most;
end $$;

select app.offer('public.inkseal_next_retained(uuid,integer)', 'service_role');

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

create trigger count_version before update on public.capitra_documents for each row execute function app.capitra_count_version();

create trigger forget_answers after delete on public.inquira_responses referencing old table as gone
  for each statement execute function app.inquira_forget_answers();
-- Those who were deleted before.
delete from public.history where record_table = 'inquira_responses' and is_gone;

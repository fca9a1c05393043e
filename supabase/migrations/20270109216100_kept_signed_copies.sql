-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.retention_reach(inkseal_retention_policies,uuid);

drop function inkseal_retention_preview(uuid);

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
set check_function_bodies = on;
-- End of the functions.

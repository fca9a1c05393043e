-- Begins to hand a device around, from the first who has not signed yet.
create or replace function public.inkseal_start_session(p_document_id uuid, p_user_id uuid, p_device jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_document public.inkseal_documents;
  v_signers jsonb;
  v_id uuid;
begin
  select * into v_document from public.inkseal_documents where id = p_document_id for update;
  select jsonb_agg(jsonb_build_object('id', id, 'name', name, 'email', email, 'role', role, 'status', status)
    order by order_position, created_at) into v_signers
  from public.inkseal_signers where document_id = p_document_id and role <> 'cc'
    and status not in ('signed', 'completed');
  if v_signers is null or v_document.status not in ('pending', 'in_progress') then
    raise exception 'Nobody has to sign this agreement.' using errcode = 'PT409', detail = 'closed';
  end if;
  update public.inkseal_in_person_sessions set status = 'cancelled'
  where document_id = p_document_id and status = 'active';
  insert into public.inkseal_in_person_sessions (workspace_id, document_id, document_title, initiated_by, signers, device_info)
  values (v_document.workspace_id, p_document_id, v_document.title, p_user_id, v_signers, p_device) returning id into v_id;
  return v_id;
end $$;
select app.offer('public.inkseal_start_session(uuid,uuid,jsonb)', 'service_role');

create or replace function app.advance_session(p_session_id uuid) returns void language sql set search_path = '' as $$
  update public.inkseal_in_person_sessions s set
    signers = jsonb_set(signers, array[current_signer_index::text],
      signers -> current_signer_index || jsonb_build_object('status', 'signed', 'signedAt', now())),
    current_signer_index = case when is_last then current_signer_index else current_signer_index + 1 end,
    phase = case when is_last then 'complete' else 'handoff' end,
    status = case when is_last then 'completed' else 'active' end,
    completed_at = case when is_last then now() end
  from (select id, current_signer_index + 1 >= jsonb_array_length(signers) as is_last
    from public.inkseal_in_person_sessions where id = p_session_id) n
  where s.id = n.id
$$;

create or replace function public.inkseal_cancel_session(p_session_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.inkseal_in_person_sessions set status = 'cancelled'
  where id = p_session_id and status = 'active' and workspace_id = any (app.my_agreement_workspaces())
    and (initiated_by = auth.uid() or workspace_id = any (app.my_workspaces('admin')));
  if not found then
    raise exception 'This session has ended already, or somebody else began it.' using errcode = 'PT404';
  end if;
end $$;
select app.offer('public.inkseal_cancel_session(uuid)', 'authenticated');

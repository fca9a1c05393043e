-- Writes an agreement's signers together with its order, or nothing of it, under the caller's own row rules.
-- What a signer leaves out stays as it is. With p_is_whole the list is complete: whoever is missing goes.
create function public.inkseal_write_signers(
  p_document_id uuid, p_signers jsonb, p_signing_order text default null, p_is_whole boolean default false
) returns void language plpgsql set search_path = '' as $$
begin
  -- Two who write at the same time follow each other, so that their orders never mix.
  perform from public.inkseal_documents where id = p_document_id for update;
  if not found then
    raise exception 'You may not change this agreement, or it no longer exists.' using errcode = '42501';
  end if;
  if p_is_whole then
    delete from public.inkseal_signers s where s.document_id = p_document_id
      and not exists (select from jsonb_array_elements(p_signers) n where (n ->> 'id')::uuid = s.id);
    if exists (
      select from public.inkseal_signers s where s.document_id = p_document_id
        and not exists (select from jsonb_array_elements(p_signers) n where (n ->> 'id')::uuid = s.id)
    ) then
      raise exception 'Someone who has signed can''t be removed.' using errcode = '42501';
    end if;
  end if;

  update public.inkseal_signers s set
    name = coalesce(n.name, s.name), email = coalesce(n.email, s.email), role = coalesce(n.role, s.role),
    auth_method = coalesce(n.auth_method, s.auth_method),
    order_position = coalesce(n.order_position, s.order_position)
  from jsonb_to_recordset(p_signers)
    n (id uuid, name text, email text, role text, auth_method text, order_position integer)
  where s.id = n.id and s.document_id = p_document_id
    and (coalesce(n.name, s.name), coalesce(n.email, s.email), coalesce(n.role, s.role),
      coalesce(n.auth_method, s.auth_method), coalesce(n.order_position, s.order_position))
      is distinct from (s.name, s.email, s.role, s.auth_method, s.order_position);

  if exists (
    select from jsonb_array_elements(p_signers) n where n ->> 'name' is null and not exists (
      select from public.inkseal_signers s where s.id = (n ->> 'id')::uuid and s.document_id = p_document_id)
  ) then
    raise exception 'The signers were changed meanwhile. Look at them again.';
  end if;
  insert into public.inkseal_signers (id, document_id, name, email, role, auth_method, order_position)
  select n.id, p_document_id, n.name, n.email, n.role, n.auth_method, n.order_position
  from jsonb_to_recordset(p_signers)
    n (id uuid, name text, email text, role text, auth_method text, order_position integer)
  where not exists (select from public.inkseal_signers s where s.id = n.id and s.document_id = p_document_id);

  update public.inkseal_documents set signing_order = p_signing_order
  where id = p_document_id and signing_order is distinct from p_signing_order and p_signing_order is not null;
end $$;
select app.offer('public.inkseal_write_signers(uuid, jsonb, text, boolean)', 'authenticated');

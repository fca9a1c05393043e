-- After a document was sent: its requests become those of the agreement's signers, and follow them.
create or replace function public.link_scrivana_agreement(p_document_id uuid, p_agreement_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (
    select from public.scrivana_documents d join public.inkseal_documents a using (workspace_id)
    where d.id = p_document_id and a.id = p_agreement_id and app.may_send(d.workspace_id, d.is_personal)
      and (d.record_id is null or d.id = any (app.open_texts(array[d.id], true)))
      -- Signatures under something else are none under this document.
      and app.is_own_agreement(a) and not exists (
        select from public.inkseal_signers where document_id = a.id and status in ('signed', 'completed'))
  ) then
    raise exception 'You can''t send this document, or it no longer exists.' using errcode = '42501';
  end if;
  update public.scrivana_documents set agreement_id = p_agreement_id, was_sent = true where id = p_document_id;
  perform app.tell_record(d, 'sends', p_agreement_id) from public.scrivana_documents d where id = p_document_id;
  perform app.mark_agreement_of(d) from public.scrivana_documents d where id = p_document_id and is_personal;
  -- From now on the document is its sender's: a colleague's link would go on showing it to whom they like.
  delete from public.scrivana_share_links where document_id = p_document_id and created_by is distinct from auth.uid();
  -- What was signed in an earlier agreement stays on record.
  delete from public.scrivana_signatures s where s.document_id = p_document_id and (s.status = 'pending'
    or s.agreement_signer_id in (select id from public.inkseal_signers where document_id = p_agreement_id));
  insert into public.scrivana_signatures (document_id, signer_id, signer_email, signer_name, position, status, agreement_signer_id)
  select p_document_id, auth.uid(), email, name, order_position, status, id
  from public.inkseal_signers where document_id = p_agreement_id and role <> 'cc';
end $$;
select app.offer('public.link_scrivana_agreement(uuid,uuid)', 'authenticated');

-- Adds recipients in their order, each signer with a request. They are listed by the time at which they were
-- added, which nobody else may choose, so it asks for the caller's right itself.
create or replace function public.add_scrivana_recipients(p_document_id uuid, p_recipients jsonb)
returns setof public.scrivana_recipients language plpgsql security definer set search_path = '' as $$
declare v_since timestamptz;
begin
  -- Two windows at once would give the same place to two signers.
  perform app.take_scrivana_document(p_document_id);
  select greatest(now(), max(created_at)) into v_since from public.scrivana_recipients where document_id = p_document_id;
  insert into public.scrivana_signatures (document_id, signer_id, signer_email, signer_name, position)
  select p_document_id, auth.uid(), coalesce(r.value ->> 'email', ''), r.value ->> 'name',
    (select coalesce(max(position), -1) from public.scrivana_signatures where document_id = p_document_id)
      + row_number() over (order by r.n)
  from jsonb_array_elements(p_recipients) with ordinality r (value, n) where r.value ->> 'role' = 'signer';
  return query
    insert into public.scrivana_recipients (id, document_id, name, email, role, color, created_at)
    select coalesce((r.value ->> 'id')::uuid, gen_random_uuid()), p_document_id, r.value ->> 'name',
      coalesce(r.value ->> 'email', ''), r.value ->> 'role', r.value ->> 'color', v_since + r.n * interval '1 microsecond'
    from jsonb_array_elements(p_recipients) with ordinality r (value, n)
    returning *;
end $$;
select app.offer('public.add_scrivana_recipients(uuid,jsonb)', 'authenticated');

-- Removes a recipient with the requests that wait for them. What they have signed stays on record.
create or replace function public.remove_scrivana_recipient(p_recipient_id uuid) returns void
language plpgsql set search_path = '' as $$
declare v_gone public.scrivana_recipients;
begin
  delete from public.scrivana_recipients where id = p_recipient_id returning * into v_gone;
  if v_gone.id is null then
    raise exception 'You can''t change this document, or the recipient is gone.' using errcode = '42501';
  end if;
  if v_gone.role = 'signer' then
    -- Requests are known by their address, and by the name where they were made without one.
    delete from public.scrivana_signatures
    where document_id = v_gone.document_id and status = 'pending'
      and (signer_email = v_gone.email and v_gone.email <> '' or signer_email = '' and signer_name = v_gone.name);
  end if;
end $$;
select app.offer('public.remove_scrivana_recipient(uuid)', 'authenticated');

-- Until it is sent, a request is that of the recipient as they are listed now.
create or replace function app.follow_recipient() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_request constant uuid := (
    select id from public.scrivana_signatures
    where document_id = new.document_id and status = 'pending' and agreement_signer_id is null
      and (signer_email = old.email and old.email <> '' or signer_email = '' and signer_name = old.name)
    order by position limit 1);
begin
  if new.role <> 'signer' then
    delete from public.scrivana_signatures where id = v_request;
  elsif old.role = 'signer' then
    update public.scrivana_signatures set signer_name = new.name, signer_email = new.email where id = v_request;
  else
    insert into public.scrivana_signatures (document_id, signer_id, signer_email, signer_name, position)
    select new.document_id, auth.uid(), new.email, new.name, coalesce(max(position), -1) + 1
    from public.scrivana_signatures where document_id = new.document_id;
  end if;
  return null;
end $$;

-- The texts of contracts and matters are their apps' to answer for.
create or replace function app.scrivana_signed_papers(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_object_agg(agreement_id, 'a document in Scrivana') from public.scrivana_documents
  where agreement_id = any (app.asked_ids(p_about -> 'agreements')) and record_id is null
$$;

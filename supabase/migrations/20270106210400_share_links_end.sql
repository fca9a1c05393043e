-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.link_scrivana_agreement(p_document_id uuid, p_agreement_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (
    select from public.scrivana_documents d join public.inkseal_documents a using (workspace_id)
    where d.id = p_document_id and a.id = p_agreement_id and d.workspace_id = any (app.my_agreement_workspaces())
      -- Signatures under something else are none under this document.
      and app.is_own_agreement(a) and not exists (
        select from public.inkseal_signers where document_id = a.id and status in ('signed', 'completed'))
  ) then
    raise exception 'You can''t send this document, or it no longer exists.' using errcode = '42501';
  end if;
  update public.scrivana_documents set agreement_id = p_agreement_id, was_sent = true where id = p_document_id;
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
set check_function_bodies = on;
-- End of the functions.

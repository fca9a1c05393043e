-- A document is approved by a colleague who can read it, and not by whoever asks for the approval.
create policy asks_colleague on public.scrivana_approvals as restrictive for insert to authenticated
  with check (approver_id <> (select auth.uid()) and exists (
    select from public.scrivana_documents d join public.workspace_members m using (workspace_id)
    where d.id = document_id and m.user_id = approver_id and m.role <> 'guest'));

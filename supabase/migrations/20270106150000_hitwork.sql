-- A document is approved by a colleague who can read it, and not by whoever asks for the approval.
create policy asks_colleague on public.scrivana_approvals as restrictive for insert to authenticated
  with check (approver_id <> (select auth.uid()) and exists (
    select from public.scrivana_documents d join public.workspace_members m using (workspace_id)
    where d.id = document_id and m.user_id = approver_id and m.role <> 'guest'));
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.end_higher_invitations() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.workspace_invitations
  where workspace_id = new.workspace_id and invited_by = new.user_id and accepted_at is null
    and app.role_rank(role) > app.role_rank(new.role);
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger end_higher_invitations after update of role on public.workspace_members for each row
  when (app.role_rank(new.role) < app.role_rank(old.role)) execute function app.end_higher_invitations();

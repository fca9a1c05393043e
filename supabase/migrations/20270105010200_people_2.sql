-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.place_invited_to(p_invitation public.workspace_invitations) returns text
language sql stable set search_path = '' as $$
  select coalesce(
    (select name from public.sharewick_companies
      where id = p_invitation.company_id and workspace_id = p_invitation.workspace_id),
    (select name from public.ledgra_companies
      where id = p_invitation.company_id and workspace_id = p_invitation.workspace_id),
    (select min(c.name) from public.sharewick_investor_invitations s
      join public.sharewick_companies c on c.id = s.company_id
      where p_invitation.role = 'guest' and c.workspace_id = p_invitation.workspace_id and s.email = p_invitation.email),
    (select name from public.workspaces where id = p_invitation.workspace_id))
$$;
set check_function_bodies = on;
-- End of the functions.

-- Grants, consents and the like name their company: without a part in it they stay closed, whatever else the
-- reader sends in the workspace.
create policy of_company on public.inkseal_documents as restrictive to authenticated
  using (coalesce(custom_fields #>> '{sharewick,company_id}', '') <> all ((select app.my_closed_companies())::text[]));

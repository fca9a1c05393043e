-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.remove_from_workspace(p_workspace_id uuid, p_user_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_email text;
begin
  if not p_workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only admins of this workspace can remove people.' using errcode = '42501';
  end if;
  delete from public.workspace_members where workspace_id = p_workspace_id and user_id = p_user_id;
  if not found then raise exception 'This person has already left the workspace.' using errcode = 'PT404'; end if;
  select lower(email) into v_email from auth.users where id = p_user_id;
  -- What they sent may be to another address of their own. Guests see single companies only, and stay invited.
  delete from public.workspace_invitations
  where workspace_id = p_workspace_id and accepted_at is null
    and (email = v_email or invited_by = p_user_id and role <> 'guest');
  delete from public.sharewick_investor_invitations i using public.sharewick_companies c
  where c.id = i.company_id and c.workspace_id = p_workspace_id and i.email = v_email;
end $$;

select app.offer('public.remove_from_workspace(uuid,uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

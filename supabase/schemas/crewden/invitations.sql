-- Invites somebody who works here to HR. They come as a guest of the workspace and find nothing else there, unless they
-- were invited to more before.
create or replace function public.crewden_invite(p_workspace_id uuid, p_email text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_letter constant jsonb := public.invite_to_workspace(p_workspace_id, v_email, coalesce((
    select role from public.workspace_invitations
    where workspace_id = p_workspace_id and email = v_email and accepted_at is null and expires_at > now()), 'guest'), 'crewden');
begin
  if not exists (select from public.crewden_employees
    where workspace_id = p_workspace_id and lower(trim(email)) = v_email and employment_status <> all ('{terminated,resigned}')) then
    raise exception 'Nobody who works here has the address %. Enter it in their record first.', v_email using errcode = 'PT422';
  end if;
  return v_letter;
end $$;
select app.offer('public.crewden_invite(uuid,text)', 'authenticated');

-- Whoever takes up an invitation to HR had its link, and so is the person with its address.
create or replace function app.tie_account() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.crewden_employees e set account_id = auth.uid()
  where workspace_id = new.workspace_id and lower(trim(email)) = new.email and new.email = app.my_email() and account_id is null
    and not exists (select from public.crewden_employees where workspace_id = new.workspace_id and account_id = auth.uid());
  return null;
end $$;

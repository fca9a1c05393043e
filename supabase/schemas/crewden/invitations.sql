-- Invites somebody who works here to HR. They come as a guest of the workspace and find nothing else there, unless they
-- were invited to more before. A guest who came for something else has HR at once.
create or replace function public.crewden_invite(p_workspace_id uuid, p_email text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_letter constant jsonb := app.invite_guest(p_workspace_id, v_email, 'crewden');
  v_person public.crewden_employees;
begin
  select * into v_person from public.crewden_employees
  where workspace_id = p_workspace_id and lower(trim(email)) = v_email and employment_status <> all ('{terminated,resigned}');
  if v_person.id is null then
    raise exception 'Nobody who works here has the address %. Enter it in their record first.', v_email using errcode = 'PT422';
  elsif v_person.account_id is not null then
    raise exception 'The record of % belongs to an account already.', v_person.first_name using errcode = '23505';
  elsif v_letter ->> 'token' is not null then
    update public.workspace_invitations set employee_id = v_person.id where token = v_letter ->> 'token';
  elsif not app.tie_person(v_person.id, v_email, app.guest_with(p_workspace_id, v_email)) then
    raise exception 'The account of % belongs to another record already.', v_email using errcode = '23505';
  end if;
  return v_letter;
end $$;
select app.offer('public.crewden_invite(uuid,text)', 'authenticated');

-- From here on the record is that of an account. Its address may have been put right since somebody was invited: then it
-- was somebody else.
create or replace function app.tie_person(p_employee_id uuid, p_email text, p_user_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  update public.crewden_employees e set account_id = p_user_id
  where id = p_employee_id and lower(trim(email)) = p_email and account_id is null
    and not exists (select from public.crewden_employees o where o.workspace_id = e.workspace_id and o.account_id = p_user_id);
  return found;
end $$;

-- Whoever takes up an invitation to HR had its link, and so is the person with its address.
create or replace function app.tie_account() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.email = app.my_email() then perform app.tie_person(new.employee_id, new.email, auth.uid()); end if;
  return null;
end $$;

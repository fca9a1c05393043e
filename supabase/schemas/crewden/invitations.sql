-- Invites somebody who works here to HR, or somebody who has left to their papers. They come as a guest of the workspace and
-- find nothing else there, unless they were invited to more before. Who is here already, for something else or as a member,
-- has HR at once. An invitation opens payslips: admins send it, and whoever was appointed to look after pay.
create or replace function public.crewden_invite(p_workspace_id uuid, p_email text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_account uuid;
  v_letter jsonb;
  v_person public.crewden_employees;
begin
  if p_workspace_id <> all (app.my_hiring_workspaces()) then
    raise exception 'Only admins, and those in HR who look after pay, can invite people.' using errcode = '42501';
  end if;
  select * into v_person from public.crewden_employees where workspace_id = p_workspace_id and lower(trim(email)) = v_email;
  if v_person.id is null then
    raise exception 'Nobody who works here has the address %. Enter it in their record first.', v_email using errcode = 'PT422';
  elsif v_person.account_id is not null then
    raise exception 'The record of % belongs to an account already.', v_person.first_name using errcode = '23505';
  end if;
  v_account := app.member_with(p_workspace_id, v_email);
  if v_account is not null then
    perform public.count_letter(v_email, auth.uid());
    v_letter := app.invitation_letter(p_workspace_id, null);
  else
    v_letter := app.invite_guest(p_workspace_id, v_email, 'crewden');
    v_account := app.guest_with(p_workspace_id, v_email);
  end if;
  if v_letter ->> 'token' is not null then
    update public.workspace_invitations set employee_id = v_person.id where token = v_letter ->> 'token';
  elsif not app.tie_person(v_person.id, v_email, v_account) then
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

-- Whoever takes up an invitation had its link, and so is the person with its address. Guests have HR only where they were
-- invited to it.
create or replace function app.tie_account() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_person constant uuid := coalesce(new.employee_id, (
    select id from public.crewden_employees
    where new.role <> 'guest' and workspace_id = new.workspace_id and lower(trim(email)) = new.email and account_id is null
      and employment_status <> all ('{terminated,resigned}') limit 1));
begin
  if new.email = app.my_email() and v_person is not null then perform app.tie_person(v_person, new.email, auth.uid()); end if;
  return null;
end $$;

-- The member whom an address belongs to: who proved it, or was invited under it. Anyone can sign up with a colleague's where no
-- mail is sent.
create or replace function app.member_with(p_workspace_id uuid, p_email text) returns uuid
language sql stable security definer set search_path = '' as $$
  select m.user_id from public.workspace_members m join auth.users u on u.id = m.user_id
  where m.workspace_id = p_workspace_id and m.role <> 'guest' and lower(u.email) = lower(trim(p_email)) and (
    u.id = auth.uid() or u.email_confirmed_at > u.created_at + interval '1 second' or exists (
      select from public.workspace_invitations i
      where i.workspace_id = p_workspace_id and i.email = lower(u.email) and i.accepted_at is not null))
$$;

-- A record that an admin writes for a colleague is theirs from then on. Others in HR could give themselves a newcomer's.
create or replace function app.tie_colleague() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_account uuid;
begin
  if new.workspace_id = any (app.my_workspaces('admin')) then
    v_account := app.member_with(new.workspace_id, new.email);
    if not exists (select from public.crewden_employees where workspace_id = new.workspace_id and account_id = v_account) then
      new.account_id := v_account;
    end if;
  end if;
  return new;
end $$;

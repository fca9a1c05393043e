create or replace function app.link_finance_member() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.email := lower(trim(new.email));
  new.user_id := (
    select m.user_id from public.ledgra_companies c
    join public.workspace_members m on m.workspace_id = c.workspace_id
    join auth.users u on u.id = m.user_id
    where c.id = new.company_id and lower(u.email) = new.email
    limit 1);
  return new;
end $$;

-- A role waits for whoever joins, and ends with their place in the workspace: when they are taken out, or become a guest.
create or replace function app.follow_finance_member() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op <> 'INSERT' then
    delete from public.ledgra_members f using public.ledgra_companies c
    where c.id = f.company_id and c.workspace_id = old.workspace_id and f.user_id = old.user_id;
    perform app.pass_over_approver(old.workspace_id, old.user_id);
  else
    update public.ledgra_members f set user_id = new.user_id
    from public.ledgra_companies c, auth.users u
    where c.id = f.company_id and c.workspace_id = new.workspace_id and f.user_id is null
      and u.id = new.user_id and f.email = lower(u.email);
  end if;
  return null;
end $$;

-- Whoever comes later, for something else, doesn't find the role of an invitation that was withdrawn.
create or replace function app.withdraw_finance_member() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.ledgra_members f using public.ledgra_companies c
  where c.id = f.company_id and c.workspace_id = old.workspace_id and f.user_id is null and f.email = old.email;
  return null;
end $$;

create or replace function app.follow_finance_email() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- The new address may have been waiting for someone: that place is not theirs to take.
  delete from public.ledgra_members waiting using public.ledgra_members mine
  where waiting.company_id = mine.company_id and mine.user_id = new.id
    and waiting.email = lower(new.email) and waiting.user_id is null;
  update public.ledgra_members set email = lower(new.email) where user_id = new.id;
  return null;
end $$;

-- The caller's role in each company: the one they were given there, else what their place in the workspace
-- says. Its admins are admins here too, so that a company is never without one. Whoever a company of the
-- workspace holds back, and every guest, needs a role of their own.
create or replace function app.my_finance_roles() returns table (company_id uuid, role text, permissions jsonb)
language sql stable security definer set search_path = '' as $$
  select c.id,
    case
      when app.role_rank(w.role) >= 3 then 'ledgra_admin'
      when m.id is not null then m.role
      when w.role = 'guest' or w.workspace_id = any ((select app.my_partly_closed_workspaces())::uuid[]) then null
      when w.role = 'editor' and w.workspace_id <> all ((select app.my_reduced_workspaces())::uuid[])
        then 'ledgra_bookkeeper'
      else 'ledgra_viewer'
    end,
    r.permissions
  from public.workspace_members w
  join public.ledgra_companies c on c.workspace_id = w.workspace_id
  left join public.ledgra_members m on m.company_id = c.id and m.user_id = w.user_id
  left join public.ledgra_roles r on r.id = m.role_id
  where w.user_id = auth.uid()
$$;

create or replace function app.vouch_for_member() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.is_vouched := auth.uid() is null
    or exists (select from public.ledgra_members where company_id = new.company_id and user_id = auth.uid() and is_vouched)
    or exists (
      select from public.ledgra_companies c join public.workspace_members w on w.workspace_id = c.workspace_id
      where c.id = new.company_id and w.user_id = auth.uid() and app.role_rank(w.role) >= 3);
  return new;
end $$;

-- A role that is widened is given anew to everyone who has it.
create or replace function app.vouch_for_role() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_members set role_id = role_id where role_id = new.id;
  return null;
end $$;

-- Invites someone into one company's books with a role, one of the common ones or one of its own. They
-- come as a guest of the workspace and find nothing else there, unless they were invited to more before. A guest who
-- came for something else has the books at once.
create or replace function public.ledgra_invite_member(
  p_company_id uuid, p_email text, p_role text default null, p_role_id uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_workspace constant uuid := (select workspace_id from public.ledgra_companies where id = p_company_id);
  v_letter jsonb;
begin
  perform app.require_finance(p_company_id, 'admin');
  perform app.require_inviting(v_workspace);
  v_letter := app.invite_guest(v_workspace, v_email, 'fiscora', p_company_id);
  insert into public.ledgra_members as m (company_id, email, role, role_id) values (p_company_id, v_email, p_role, p_role_id)
  on conflict (company_id, email) do update set role = excluded.role, role_id = excluded.role_id;
  return v_letter || jsonb_build_object('company', (select name from public.ledgra_companies where id = p_company_id));
end $$;
select app.offer('public.ledgra_invite_member(uuid,text,text,uuid)', 'authenticated');

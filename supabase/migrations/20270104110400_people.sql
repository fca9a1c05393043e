-- Where someone lands who accepts: the app that they were invited from, and the company in it.
alter table public.workspace_invitations
  add column app text check (app ~ '^[a-z]+$'),
  add column company_id uuid;

-- False while nobody has named the workspace: then it goes by the name of its first company.
alter table public.workspaces add column is_named boolean not null default true;

-- Sent for signature once. It stays as closed as the agreement is, also after that one is gone.
alter table public.scrivana_documents add column was_sent boolean not null default false;
update public.scrivana_documents set was_sent = true where agreement_id is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function invite_to_workspace(uuid,text,text);

create or replace function public.invite_to_workspace(
  p_workspace_id uuid, p_email text, p_role text, p_app text default null, p_company_id uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_email text := lower(trim(p_email));
  v_token text;
begin
  if not p_workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only admins of this workspace can invite people.' using errcode = '42501';
  end if;
  if exists (
    select from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = p_workspace_id and lower(u.email) = v_email
  ) then
    raise exception '% is already a member of this workspace.', v_email using errcode = '23505';
  end if;
  insert into public.workspace_invitations (workspace_id, email, role, app, company_id)
  values (p_workspace_id, v_email, p_role, p_app, p_company_id)
  on conflict (workspace_id, email) where accepted_at is null do update
    set role = excluded.role, invited_by = excluded.invited_by, expires_at = excluded.expires_at,
      app = excluded.app, company_id = excluded.company_id
  returning token into v_token;
  return jsonb_build_object(
    'token', v_token,
    'workspace', (select name from public.workspaces where id = p_workspace_id),
    'inviter', (select coalesce(display_name, email) from public.profiles where user_id = auth.uid())
  );
end $$;

select app.offer('public.invite_to_workspace(uuid,text,text,text,uuid)', 'authenticated');

create or replace function app.place_invited_to(p_invitation public.workspace_invitations) returns text
language sql stable set search_path = '' as $$
  select coalesce(
    (select name from public.sharewick_companies where id = p_invitation.company_id),
    (select name from public.ledgra_companies where id = p_invitation.company_id),
    (select min(c.name) from public.sharewick_investor_invitations s
      join public.sharewick_companies c on c.id = s.company_id
      where p_invitation.role = 'guest' and c.workspace_id = p_invitation.workspace_id and s.email = p_invitation.email),
    (select name from public.workspaces where id = p_invitation.workspace_id))
$$;

create or replace function public.accept_workspace_invitation(p_token text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_invitation public.workspace_invitations;
  v_email text;
begin
  select lower(email) into v_email from auth.users where id = auth.uid();
  select * into v_invitation from public.workspace_invitations where token = p_token for update;
  if v_invitation.id is null then
    return jsonb_build_object('success', false, 'error', 'This invitation does not exist or was withdrawn.');
  elsif v_invitation.email is distinct from v_email then
    return jsonb_build_object('success', false, 'error', 'This invitation was sent to another e-mail address.');
  elsif v_invitation.accepted_at is not null then
    return jsonb_build_object('success', false, 'error', 'This invitation was already used.');
  elsif v_invitation.expires_at <= now() then
    return jsonb_build_object('success', false, 'error', 'This invitation has expired. Ask for a new one.');
  end if;
  insert into public.workspace_members (workspace_id, user_id, role)
  values (v_invitation.workspace_id, auth.uid(), v_invitation.role)
  on conflict (workspace_id, user_id) do nothing;
  update public.workspace_invitations set accepted_at = now() where id = v_invitation.id;
  return jsonb_build_object(
    'success', true, 'workspace_id', v_invitation.workspace_id,
    'workspace_name', app.place_invited_to(v_invitation),
    'app', v_invitation.app, 'company_id', v_invitation.company_id
  );
end $$;

select app.offer('public.accept_workspace_invitation(text)', 'authenticated');

create or replace function app.my_closed_companies() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}')
  from public.workspace_members m
  join public.sharewick_companies c on c.workspace_id = m.workspace_id
  join public.sharewick_settings s on s.company_id = c.id
  where m.user_id = auth.uid() and m.role in ('viewer', 'editor')
    and app.access_level(s.settings -> 'access', (select app.my_email())) = 'none'
$$;

create or replace function app.my_reduced_workspaces() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct workspace_id), '{}') from public.sharewick_companies
  where id = any (app.my_member_companies()) and id <> all (app.my_companies('people', true))
    and not (id = any (app.my_closed_companies()) and workspace_id = any (app.my_workspaces('editor')))
$$;

create or replace function public.read_workspace_invitation(p_token text)
returns table (email text, place text, inviter_name text, has_account boolean)
language sql stable security definer set search_path = '' as $$
  select i.email, app.place_invited_to(i),
    coalesce(p.display_name, p.email, 'Someone'),
    exists (select from auth.users u where lower(u.email) = i.email)
  from public.workspace_invitations i left join public.profiles p on p.user_id = i.invited_by
  where i.token = p_token and i.accepted_at is null and i.expires_at > now()
$$;

select app.offer('public.read_workspace_invitation(text)', 'anon', 'authenticated');

create or replace function public.my_workspace_invitations() returns table (
  id uuid, token text, workspace_name text, inviter_name text, role text,
  created_at timestamptz, expires_at timestamptz
) language sql volatile security definer set search_path = '' as $$
  select app.invite_by_domain();
  select i.id, case when app.has_proven_address() then i.token end, app.place_invited_to(i),
    coalesce(p.display_name, p.email, 'Someone'), i.role, i.created_at, i.expires_at
  from public.workspace_invitations i
  left join public.profiles p on p.user_id = i.invited_by
  where i.accepted_at is null and i.email = (select lower(u.email) from auth.users u where u.id = auth.uid())
  order by i.created_at desc
$$;

select app.offer('public.my_workspace_invitations()', 'authenticated');

create or replace function app.invite_by_domain() returns void
language plpgsql security definer set search_path = '' as $$
declare v_email text;
begin
  select lower(email) into v_email from auth.users
  where id = auth.uid() and email_confirmed_at > created_at + interval '1 second';
  delete from public.workspace_invitations i where i.by_domain and i.email = v_email and i.accepted_at is null
    and not exists (
      select from public.sharewick_investor_portals p join public.sharewick_companies c on c.id = p.company_id
      where c.workspace_id = i.workspace_id and p.allowed_domains @> array[split_part(v_email, '@', 2)]);
  insert into public.workspace_invitations (workspace_id, email, role, invited_by, by_domain, app)
  select distinct on (c.workspace_id) c.workspace_id, v_email, 'guest', c.created_by, true, 'sharewick'
  from public.sharewick_investor_portals p join public.sharewick_companies c on c.id = p.company_id
  where p.allowed_domains @> array[split_part(v_email, '@', 2)]
    and not exists (
      select from public.workspace_members m where m.workspace_id = c.workspace_id and m.user_id = auth.uid())
  order by c.workspace_id, c.created_at
  on conflict (workspace_id, email) where accepted_at is null
    do update set expires_at = excluded.expires_at where workspace_invitations.by_domain;
end $$;

create or replace function app.my_partly_seen_workspaces() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct workspace_id), '{}') from public.sharewick_companies
  where id = any (app.my_member_companies()) and id <> all (app.my_companies('records') || app.my_closed_companies())
$$;

create or replace function app.my_partly_closed_workspaces() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct workspace_id), '{}') from public.sharewick_companies
  where workspace_id = any (app.my_workspaces()) and id <> all (app.my_companies('records') || app.my_closed_companies())
$$;

create or replace function app.my_narrow_workspaces() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct workspace_id), '{}') from public.sharewick_companies
  where workspace_id = any ((select app.my_workspaces())::uuid[]) and id <> all (app.my_closed_companies())
    and workspace_id not in (
    select workspace_id from public.sharewick_companies where id = any ((select app.my_companies('ownership'))::uuid[]))
$$;

create or replace function app.name_workspace(p_workspace_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.workspaces w set name = named.name
  from (
    select trim(name) as name from (
      select c.name, c.created_at, c.id from public.sharewick_companies c
      left join public.sharewick_settings s on s.company_id = c.id
      where c.workspace_id = p_workspace_id and not coalesce(s.settings ? 'demo', false)
      union all
      select name, created_at, id from public.ledgra_companies
      where workspace_id = p_workspace_id and not coalesce(settings ? 'demo', false)
    ) companies
    where trim(name) <> '' order by created_at, id limit 1
  ) named
  where w.id = p_workspace_id and not w.is_named and w.name <> named.name
$$;

create or replace function app.name_workspace_of_company() returns trigger language plpgsql set search_path = '' as $$
begin
  perform app.name_workspace(new.workspace_id);
  return null;
end $$;

create or replace function app.keep_workspace_name() returns trigger language plpgsql set search_path = '' as $$
begin
  new.is_named := true;
  return new;
end $$;

create or replace function public.my_guest_apps(p_workspace_id uuid) returns text[]
language sql stable security definer set search_path = '' as $$
  select array_remove(array[
    case when exists (
      select from public.sharewick_companies where workspace_id = p_workspace_id and id = any (app.my_guest_companies())
    ) then 'sharewick' end,
    case when exists (
      select from app.my_finance_roles() r join public.ledgra_companies c on c.id = r.company_id
      where c.workspace_id = p_workspace_id and r.role is not null
    ) then 'fiscora' end
  ], null)
$$;

select app.offer('public.my_guest_apps(uuid)', 'authenticated');

create or replace function public.ledgra_invite_member(
  p_company_id uuid, p_email text, p_role text default null, p_role_id uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_workspace constant uuid := (select workspace_id from public.ledgra_companies where id = p_company_id);
  v_letter jsonb;
begin
  perform app.require_finance(p_company_id, 'admin');
  v_letter := public.invite_to_workspace(v_workspace, v_email, coalesce((
    select role from public.workspace_invitations
    where workspace_id = v_workspace and email = v_email and accepted_at is null and expires_at > now()), 'guest'), 'fiscora', p_company_id);
  insert into public.ledgra_members as m (company_id, email, role, role_id) values (p_company_id, v_email, p_role, p_role_id)
  on conflict (company_id, email) do update set role = excluded.role, role_id = excluded.role_id;
  return v_letter || jsonb_build_object('company', (select name from public.ledgra_companies where id = p_company_id));
end $$;

select app.offer('public.ledgra_invite_member(uuid,text,text,uuid)', 'authenticated');

create or replace function public.link_scrivana_agreement(p_document_id uuid, p_agreement_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (
    select from public.scrivana_documents d join public.inkseal_documents a using (workspace_id)
    where d.id = p_document_id and a.id = p_agreement_id and d.workspace_id = any (app.my_agreement_workspaces())
  ) then
    raise exception 'You can''t send this document, or it no longer exists.' using errcode = '42501';
  end if;
  update public.scrivana_documents set agreement_id = p_agreement_id, was_sent = true where id = p_document_id;
  -- What was signed in an earlier agreement stays on record.
  delete from public.scrivana_signatures s where s.document_id = p_document_id and (s.status = 'pending'
    or s.agreement_signer_id in (select id from public.inkseal_signers where document_id = p_agreement_id));
  insert into public.scrivana_signatures (document_id, signer_id, signer_email, signer_name, position, status, agreement_signer_id)
  select p_document_id, auth.uid(), email, name, order_position, status, id
  from public.inkseal_signers where document_id = p_agreement_id and role <> 'cc';
end $$;

select app.offer('public.link_scrivana_agreement(uuid,uuid)', 'authenticated');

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

create or replace function public.sharewick_invite_investor(
  p_company_id uuid, p_email text, p_permission text, p_shareholder_id uuid default null, p_portal_id uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_email text := lower(trim(p_email));
  v_company public.sharewick_companies;
  v_letter jsonb := '{}';
begin
  if not p_company_id = any (app.my_managed_companies()) then
    raise exception 'Only workspace admins can invite investors.' using errcode = '42501';
  end if;
  select * into v_company from public.sharewick_companies where id = p_company_id;
  if exists (
    select from public.workspace_invitations
    where workspace_id = v_company.workspace_id and email = v_email and accepted_at is null and role <> 'guest'
  ) then
    raise exception '% is already invited to this workspace.', v_email using errcode = '23505';
  end if;
  if not exists (
    select from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = v_company.workspace_id and m.role = 'guest' and lower(u.email) = v_email
  ) then
    v_letter := public.invite_to_workspace(v_company.workspace_id, v_email, 'guest', 'sharewick', p_company_id);
  end if;
  perform app.admit_investor(p_company_id, v_email, p_permission, p_shareholder_id, p_portal_id);
  return jsonb_build_object(
    'token', v_letter -> 'token',
    'company', v_company.name,
    'inviter', (select coalesce(display_name, email) from public.profiles where user_id = auth.uid())
  );
end $$;

select app.offer('public.sharewick_invite_investor(uuid,text,text,uuid,uuid)', 'authenticated');

create or replace function public.sharewick_invite_member(p_company_id uuid, p_email text, p_level text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_email text := lower(trim(p_email));
  v_letter jsonb;
begin
  if p_level not in ('admin', 'editor', 'auditor') then
    raise exception 'Invite investors and employees to look into the company.' using errcode = '22023';
  end if;
  select public.invite_to_workspace(
    workspace_id, v_email, case p_level when 'auditor' then 'viewer' else 'editor' end, 'sharewick', id)
    || jsonb_build_object('company', name)
  into strict v_letter from public.sharewick_companies where id = p_company_id;
  perform app.set_level(p_company_id, v_email, p_level);
  if p_level = 'auditor' then perform app.hold_elsewhere(p_company_id, v_email, 'employee'); end if;
  return v_letter;
end $$;

select app.offer('public.sharewick_invite_member(uuid,text,text)', 'authenticated');

create or replace function app.open_by_level(p_company_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not app.is_new_company(p_company_id) then return; end if;
  if not p_company_id = any (app.my_managed_companies()) then
    perform app.set_level(p_company_id, app.my_email(), 'admin');
  end if;
  insert into public.sharewick_settings as s (company_id, settings) values (p_company_id, '{"access": {"defaultRole": "none"}}')
  on conflict (company_id) do update set settings = s.settings || jsonb_build_object(
    'access', '{"defaultRole": "none"}' || coalesce(s.settings -> 'access', '{}'));
end $$;

create or replace function public.sharewick_create_company(
  p_company jsonb, p_settings jsonb, p_workspace_id uuid default null, p_records jsonb default '{}'
) returns public.sharewick_companies language plpgsql set search_path = '' as $$
declare
  v_id uuid;
  v_company public.sharewick_companies;
begin
  if p_workspace_id is null then
    insert into public.workspaces (name, is_named) values (p_company ->> 'name', false) returning id into p_workspace_id;
  end if;
  v_id := public.sharewick_add_company(p_workspace_id, p_company, p_records, p_settings);
  if p_company ->> 'description' <> '' then
    update public.sharewick_companies set description = p_company ->> 'description' where id = v_id;
  end if;
  perform app.open_by_level(v_id);
  select * into v_company from public.sharewick_companies where id = v_id;
  return v_company;
end $$;

select app.offer('public.sharewick_create_company(jsonb,jsonb,uuid,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create policy of_agreement on public.scrivana_documents as restrictive to authenticated
  using (not was_sent or workspace_id = any ((select app.my_agreement_workspaces())::uuid[]));

create trigger follow_recipient after update of name, email, role on public.scrivana_recipients for each row
  when ((old.name, old.email, old.role) is distinct from (new.name, new.email, new.role))
  execute function app.follow_recipient();

-- ---------------------------------------------------------------- names

create trigger keep_workspace_name before update of name on public.workspaces for each row
  when (current_user = 'authenticated') execute function app.keep_workspace_name();

-- At the end of the transaction: only then it is known whether the company is a sample.
create constraint trigger name_workspace after insert or update of name on public.sharewick_companies
  deferrable initially deferred for each row execute function app.name_workspace_of_company();
create constraint trigger name_workspace after insert or update of name on public.ledgra_companies
  deferrable initially deferred for each row execute function app.name_workspace_of_company();

-- The names that the apps have given by themselves so far.
update public.workspaces set is_named = false
where name in ('Orvane Workspace', 'Sharewick Workspace', 'Fiscora Workspace', 'My workspace') or name like '%''s workspace';
select app.name_workspace(id) from public.workspaces where not is_named;

-- ---------------------------------------------------------------- who sees a company

-- Until now everyone in the workspace saw a company that gave them no level. They keep what they see, now by name;
-- whoever comes later sees the company once they are given a level.
do $$
declare
  v_company record;
  v_member record;
begin
  for v_company in
    select c.id, c.workspace_id from public.sharewick_companies c
    left join public.sharewick_settings s on s.company_id = c.id
    where not coalesce(s.settings ? 'demo', false) and s.settings #>> '{access,defaultRole}' is null
  loop
    for v_member in
      select lower(u.email) as email, m.role from public.workspace_members m
      join auth.users u on u.id = m.user_id
      left join public.sharewick_settings s on s.company_id = v_company.id
      where m.workspace_id = v_company.workspace_id and m.role in ('editor', 'viewer')
        and app.access_level(s.settings -> 'access', lower(u.email)) is null
    loop
      perform app.set_level(v_company.id, v_member.email, case v_member.role when 'editor' then 'admin' else 'auditor' end);
    end loop;
    insert into public.sharewick_settings as s (company_id, settings) values (v_company.id, '{"access": {"defaultRole": "none"}}')
    on conflict (company_id) do update set settings = s.settings || jsonb_build_object(
      'access', coalesce(s.settings -> 'access', '{}') || '{"defaultRole": "none"}');
  end loop;
end $$;

-- Who may look into a company from outside: investors by invitation or by their firm's domain, the
-- holders of a share link, and everyone on the public profile.

-- ---------------------------------------------------------------- the portal and its links

create table public.sharewick_investor_portals (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null unique references public.sharewick_companies (id) on delete cascade,
  -- Whoever has an address of these domains needs no invitation.
  allowed_domains text[] not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, company_id)
);
create index on public.sharewick_investor_portals using gin (allowed_domains);

create table public.sharewick_portal_tokens (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  portal_id uuid not null,
  -- The link's secret. It stays readable to those who may copy the link.
  token text not null unique default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  shareholder_id uuid,
  label text,
  permission text not null default 'own_holdings' check (permission in ('own_holdings', 'cap_table')),
  expires_at timestamptz,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  foreign key (portal_id, company_id) references public.sharewick_investor_portals (id, company_id) on delete cascade
);
create index on public.sharewick_portal_tokens (company_id, created_at desc, id);
create index on public.sharewick_portal_tokens (portal_id);
select app.link('public.sharewick_portal_tokens', 'shareholder_id', 'public.sharewick_shareholders');

-- Like every access, these are for admins to give. Only they see the links.
select app.protect_company('public.sharewick_investor_portals', 'records');
select app.protect_company('public.sharewick_portal_tokens', 'records');
create policy add_by_admin on public.sharewick_investor_portals as restrictive for insert to authenticated
  with check (company_id = any ((select app.my_managed_companies())::uuid[]));
create policy change_by_admin on public.sharewick_investor_portals as restrictive for update to authenticated
  using (company_id = any ((select app.my_managed_companies())::uuid[]));
create policy remove_by_admin on public.sharewick_investor_portals as restrictive for delete to authenticated
  using (company_id = any ((select app.my_managed_companies())::uuid[]));
create policy by_admin on public.sharewick_portal_tokens as restrictive to authenticated
  using (company_id = any ((select app.my_managed_companies())::uuid[]));
select app.touches('public.sharewick_investor_portals');
select app.touches('public.sharewick_portal_tokens');

-- ---------------------------------------------------------------- inviting investors

select app.link('public.sharewick_investor_invitations', 'shareholder_id', 'public.sharewick_shareholders');
select app.link('public.sharewick_investor_invitations', 'portal_id', 'public.sharewick_investor_portals');

-- Notes the invitation, and the level in the company's settings, where the page reads it too.
create function app.admit_investor(
  p_company_id uuid, p_email text, p_permission text, p_shareholder_id uuid, p_portal_id uuid
) returns void language plpgsql set search_path = '' as $$
declare v_access jsonb;
begin
  insert into public.sharewick_investor_invitations (company_id, email, permission, shareholder_id, portal_id)
  values (p_company_id, p_email, p_permission, p_shareholder_id, p_portal_id)
  on conflict (company_id, email) do update set
    permission = excluded.permission, shareholder_id = excluded.shareholder_id, portal_id = excluded.portal_id,
    sent_at = excluded.sent_at, expires_at = excluded.expires_at;

  insert into public.sharewick_settings (company_id) values (p_company_id) on conflict (company_id) do nothing;
  select coalesce(settings -> 'access', '{}') into v_access from public.sharewick_settings
  where company_id = p_company_id for update;
  update public.sharewick_settings set settings = settings || jsonb_build_object(
    'access', v_access || jsonb_build_object('people', app.people_but(v_access, p_email) || jsonb_build_object(
      'email', p_email,
      'role', case p_permission when 'cap_table' then 'investor' else 'employee' end,
      'addedAt', now()
    )))
  where company_id = p_company_id;
end $$;

-- Invites an investor, or renews the invitation, and gives what the mail says. Without a token the
-- person is in the workspace already, as a guest of another of its companies.
create function public.sharewick_invite_investor(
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
    v_letter := public.invite_to_workspace(v_company.workspace_id, v_email, 'guest');
  end if;
  perform app.admit_investor(p_company_id, v_email, p_permission, p_shareholder_id, p_portal_id);
  return jsonb_build_object(
    'token', v_letter -> 'token',
    'company', v_company.name,
    'inviter', (select coalesce(display_name, email) from public.profiles where user_id = auth.uid())
  );
end $$;
select app.offer('public.sharewick_invite_investor(uuid, text, text, uuid, uuid)', 'authenticated');

-- Takes an invitation or an access back. A guest of no other company leaves the workspace.
create function public.sharewick_remove_investor(p_invitation_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_email text;
  v_company uuid;
  v_workspace uuid;
begin
  delete from public.sharewick_investor_invitations i using public.sharewick_companies c
  where i.id = p_invitation_id and c.id = i.company_id and c.id = any (app.my_managed_companies())
  returning i.email, c.id, c.workspace_id into v_email, v_company, v_workspace;
  if v_email is null then
    raise exception 'This invitation no longer exists, or is not yours to take back.' using errcode = '42501';
  end if;
  -- The level goes with the access, but whoever became a member, or may by now, is still held to it.
  update public.sharewick_settings
  set settings = jsonb_set(settings, '{access,people}', app.people_but(settings -> 'access', v_email))
  where company_id = v_company and settings ? 'access' and not exists (
    select from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = v_workspace and m.role <> 'guest' and lower(u.email) = v_email
    union all
    select from public.workspace_invitations
    where workspace_id = v_workspace and email = v_email and role <> 'guest' and accepted_at is null
  );
  if exists (
    select from public.sharewick_investor_invitations i join public.sharewick_companies c on c.id = i.company_id
    where c.workspace_id = v_workspace and i.email = v_email
  ) then return; end if;
  delete from public.workspace_invitations
  where workspace_id = v_workspace and email = v_email and role = 'guest' and accepted_at is null;
  delete from public.workspace_members m using auth.users u
  where m.workspace_id = v_workspace and m.role = 'guest' and u.id = m.user_id and lower(u.email) = v_email;
end $$;
select app.offer('public.sharewick_remove_investor(uuid)', 'authenticated');

-- Writes the invitations that the caller's domain is entitled to. Where no mail is sent, anyone can
-- sign up with any address and is confirmed at once; only a link followed later proves the address.
create function app.invite_by_domain() returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_email text;
  v record;
begin
  select lower(email) into v_email from auth.users
  where id = auth.uid() and email_confirmed_at > created_at + interval '1 second';
  for v in
    select c.id, c.workspace_id, c.created_by, p.id as portal_id
    from public.sharewick_investor_portals p join public.sharewick_companies c on c.id = p.company_id
    where p.allowed_domains @> array[split_part(v_email, '@', 2)]
      and not exists (
        select from public.workspace_members m where m.workspace_id = c.workspace_id and m.user_id = auth.uid())
      and not exists (
        select from public.workspace_invitations i
        where i.workspace_id = c.workspace_id and i.email = v_email and i.accepted_at is null and i.role <> 'guest')
      and not exists (
        select from public.sharewick_investor_invitations i
        where i.company_id = c.id and i.email = v_email and i.expires_at > now())
  loop
    insert into public.workspace_invitations (workspace_id, email, role, invited_by)
    values (v.workspace_id, v_email, 'guest', v.created_by)
    on conflict (workspace_id, email) where accepted_at is null do update set expires_at = excluded.expires_at;
    perform app.admit_investor(v.id, v_email, 'cap_table', null, v.portal_id);
  end loop;
end $$;

-- What waits for the caller: matched by the address of the account.
create function public.my_workspace_invitations() returns table (
  id uuid, token text, workspace_name text, inviter_name text, role text,
  created_at timestamptz, expires_at timestamptz
) language sql volatile security definer set search_path = '' as $$
  select app.invite_by_domain();
  select i.id, i.token, w.name, coalesce(p.display_name, p.email, 'Someone'), i.role, i.created_at, i.expires_at
  from public.workspace_invitations i
  join public.workspaces w on w.id = i.workspace_id
  left join public.profiles p on p.user_id = i.invited_by
  where i.accepted_at is null and i.email = (select lower(u.email) from auth.users u where u.id = auth.uid())
  order by i.created_at desc
$$;
select app.offer('public.my_workspace_invitations()', 'authenticated');

-- ---------------------------------------------------------------- the public profile

create table public.sharewick_public_profiles (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null unique references public.sharewick_companies (id) on delete cascade,
  slug text not null unique check (slug ~ '^[a-z0-9]+(-[a-z0-9]+)*$' and length(slug) <= 60),
  headline text,
  about text,
  website text check (website ~* '^https?://'),
  is_published boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
select app.protect_company('public.sharewick_public_profiles', 'records');
select app.touches('public.sharewick_public_profiles');

create table public.sharewick_company_followers (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  user_id uuid not null references auth.users (id) on delete cascade,
  -- As they were when the person asked: strangers' profiles are not readable.
  name text,
  email text,
  status text not null default 'pending' check (status in ('pending', 'approved', 'declined')),
  requested_at timestamptz not null default now(),
  decided_at timestamptz,
  decided_by uuid references auth.users (id) on delete set null,
  unique (company_id, user_id)
);
create index on public.sharewick_company_followers (company_id, requested_at desc, id);
create index on public.sharewick_company_followers (user_id);
select app.protect_company('public.sharewick_company_followers', 'records');
-- People ask for themselves; the company only decides.
revoke insert, update on public.sharewick_company_followers from authenticated;
grant update (status, decided_at, decided_by) on public.sharewick_company_followers to authenticated;

-- All that strangers may read of a company, and only once it has published it.
create function public.sharewick_public_profile(p_slug text)
returns table (slug text, company_name text, headline text, about text, website text)
language sql stable security definer set search_path = '' as $$
  select p.slug, c.name, p.headline, p.about, p.website
  from public.sharewick_public_profiles p join public.sharewick_companies c on c.id = p.company_id
  where p.slug = p_slug and p.is_published
$$;
select app.offer('public.sharewick_public_profile(text)', 'anon', 'authenticated');

-- Asks to follow a company and gives where the request stands. A decision is not asked for twice.
create function public.sharewick_request_follow(p_slug text) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_company uuid;
  v_status text;
begin
  select company_id into v_company from public.sharewick_public_profiles where slug = p_slug and is_published;
  if v_company is null then
    raise exception 'This company has no public profile.' using errcode = 'PT404';
  end if;
  insert into public.sharewick_company_followers (company_id, user_id, name, email)
  select v_company, user_id, display_name, email from public.profiles where user_id = auth.uid()
  on conflict (company_id, user_id) do nothing;
  select status into v_status from public.sharewick_company_followers
  where company_id = v_company and user_id = auth.uid();
  return v_status;
end $$;
select app.offer('public.sharewick_request_follow(text)', 'authenticated');

create function public.sharewick_approve_follower(p_follower_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.sharewick_company_followers
  set status = 'approved', decided_at = now(), decided_by = auth.uid()
  where id = p_follower_id and company_id = any (app.my_companies('records', true));
  if not found then
    raise exception 'This request no longer exists, or is not yours to decide.' using errcode = '42501';
  end if;
end $$;
select app.offer('public.sharewick_approve_follower(uuid)', 'authenticated');

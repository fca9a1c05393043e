-- Takes an invitation or an access back. A guest who came for nothing else leaves the workspace.
create or replace function public.sharewick_remove_investor(p_invitation_id uuid) returns void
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
    union all
    select from public.ledgra_members m join public.ledgra_companies c on c.id = m.company_id
    where c.workspace_id = v_workspace and m.email = v_email
    union all
    select from public.crewden_employees e join auth.users u on u.id = e.account_id
    where e.workspace_id = v_workspace and lower(u.email) = v_email
    union all
    select from public.inquira_members where workspace_id = v_workspace and email = v_email
    union all
    select from public.workspace_invitations
    where workspace_id = v_workspace and email = v_email and employee_id is not null and accepted_at is null
  ) then return; end if;
  delete from public.workspace_invitations
  where workspace_id = v_workspace and email = v_email and role = 'guest' and accepted_at is null;
  delete from public.workspace_members m using auth.users u
  where m.workspace_id = v_workspace and m.role = 'guest' and u.id = m.user_id and lower(u.email) = v_email;
end $$;
select app.offer('public.sharewick_remove_investor(uuid)', 'authenticated');

create or replace function app.address_portal_link() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.email := coalesce(new.email, (
    select nullif(lower(trim(email)), '') from public.sharewick_shareholders
    where id = new.shareholder_id and email like '%_@_%'));
  return new;
end $$;

-- Everything that one person's page is made of, and nothing of anyone else: found by the address that
-- was proved, or by the holder whom an admin named in the link.
create or replace function public.sharewick_person_equity(p_company_id uuid, p_email text, p_shareholder_id uuid default null)
returns jsonb language sql stable security definer set search_path = '' as $$
  with named as (
    select app.name_key(name) as name_key from public.sharewick_shareholders
    where company_id = p_company_id and archived_at is null
      and (id = p_shareholder_id or lower(trim(email)) = p_email)
  ), own_names as (
    -- A round that closes asks for no address, so a second class may stand under the name alone. It is the
    -- same person, as the cap table counts them, unless somebody else of that name has an address.
    select name_key from named n where not exists (
      select from public.sharewick_shareholders o
      where o.company_id = p_company_id and o.archived_at is null and app.name_key(o.name) = n.name_key
        and lower(trim(o.email)) <> p_email and o.id is distinct from p_shareholder_id and trim(o.email) <> '')
  ), holders as (
    select * from public.sharewick_shareholders
    where company_id = p_company_id and archived_at is null
      and (id = p_shareholder_id or lower(trim(email)) = p_email
        or (coalesce(trim(email), '') = '' and app.name_key(name) in (select name_key from own_names)))
  ), all_grants as (
    select * from public.sharewick_option_grants
    where company_id = p_company_id and (lower(trim(recipient_email)) = p_email or shareholder_id in (select id from holders))
  ), grants as (
    select * from all_grants where archived_at is null
  )
  select jsonb_build_object(
    'company', c.name,
    'workspace_id', c.workspace_id,
    'currency', (select settings ->> 'currency' from public.sharewick_settings where company_id = c.id),
    'region', (select coalesce(settings ->> 'region', settings ->> 'regionCode')
      from public.sharewick_settings where company_id = c.id),
    'logo_url', (select logo_url from public.sharewick_investor_portals where company_id = c.id),
    'brand_color', (select brand_color from public.sharewick_investor_portals where company_id = c.id),
    'holders', (select coalesce(jsonb_agg(jsonb_build_object(
        'id', h.id, 'name', h.name, 'shares', h.shares, 'class', k.name, 'terms', case when k.id is not null then
          jsonb_build_object('class_type', k.class_type, 'price_per_share', k.price_per_share,
            'original_issue_price', k.original_issue_price, 'conversion_price', k.conversion_price) end)
        order by h.shares desc), '[]')
      from holders h left join public.sharewick_share_classes k on k.id = h.share_class_id),
    'round_price', (select price_per_share from public.sharewick_funding_rounds
      where company_id = c.id and status = 'closed' and price_per_share > 0 and archived_at is null
      order by round_date desc nulls last, created_at desc limit 1),
    -- A last day that is still to come is for HR to tell.
    'grants', (select coalesce(jsonb_agg(to_jsonb(g) || case when g.termination_date >= current_date then '{"termination_date": null}'::jsonb else '{}' end
      order by g.grant_date desc, g.id), '[]') from grants g),
    -- What was exercised stays taxed as it was, also once its grant is put away.
    'past_grants', (select coalesce(jsonb_agg(to_jsonb(g)), '[]') from all_grants g where archived_at is not null and shares_exercised > 0),
    -- The links of offers that wait for an answer: whoever reads this has proved the address already.
    'offers', (select coalesce(jsonb_agg(jsonb_build_object(
        'grant_id', l.grant_id, 'token', l.token)), '[]')
      from public.sharewick_grant_links l join grants g on g.id = l.grant_id
      where g.status = 'offered' and lower(trim(g.recipient_email)) = p_email
        and l.is_active and coalesce(l.expires_at > now(), true)),
    'requests', (select coalesce(jsonb_agg(jsonb_build_object('grant_id', r.grant_id, 'shares', r.shares,
        'status', r.status, 'requested_at', r.requested_at, 'reason', r.decision_reason,
        'exercise_date', r.exercise_date, 'fmv', r.fmv_at_request) order by r.requested_at desc), '[]')
      from public.sharewick_exercise_requests r where r.grant_id in (select id from all_grants)),
    'transactions', (select coalesce(jsonb_agg(to_jsonb(t) order by t.created_at desc, t.id), '[]')
      from public.sharewick_transactions t where company_id = c.id and (
        shareholder_id in (select id from holders) or from_shareholder_id in (select id from holders)
        or to_shareholder_id in (select id from holders))),
    'valuations', (select coalesce(jsonb_agg(to_jsonb(v) order by v.valuation_date desc, v.created_at desc), '[]')
      from public.sharewick_valuations v where company_id = c.id and valuation_date <= current_date),
    'documents', (select coalesce(jsonb_agg(to_jsonb(d) order by d.created_at desc, d.id), '[]')
      from public.sharewick_documents d where company_id = c.id and status = 'executed'
        and (shareholder_id in (select id from holders) or grant_id in (select id from grants)))
  )
  from public.sharewick_companies c where c.id = p_company_id
$$;
select app.offer('public.sharewick_person_equity(uuid,text,uuid)', 'service_role');

-- Admins who invite the same address have an invitation of their own making.
create or replace function app.own_invitation() returns trigger language plpgsql set search_path = '' as $$
begin
  new.by_domain := false;
  return new;
end $$;

-- Invites the caller to companies whose portal is open to all of their address' domain.
create or replace function app.invite_by_domain(p_about jsonb) returns jsonb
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
  return null;
end $$;

create or replace function app.admit_by_domain() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.admit_investor(c.id, new.email, 'cap_table', null, p.id)
  from public.sharewick_investor_portals p join public.sharewick_companies c on c.id = p.company_id
  where c.workspace_id = new.workspace_id and p.allowed_domains @> array[split_part(new.email, '@', 2)];
  return new;
end $$;

-- Whoever is taken out of a workspace doesn't come back as an investor.
create or replace function app.end_investor_invitations() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if old.user_id is distinct from auth.uid() then
    delete from public.sharewick_investor_invitations i using public.sharewick_companies c, auth.users u
    where c.id = i.company_id and c.workspace_id = old.workspace_id and u.id = old.user_id and i.email = lower(u.email);
  end if;
  return null;
end $$;

-- The level that the company's "access" setting gives an address: the person's own entry,
-- else the rule for the address's domain, else the default. Null means no restriction. Of several
-- entries the last one counts, and only a person by name can have full access.
create or replace function app.access_level(p_access jsonb, p_email text) returns text
language sql immutable set search_path = '' as $$
  select coalesce(
    (select value ->> 'role' from jsonb_array_elements(app.list(p_access -> 'people')) with ordinality
     where lower(trim(value ->> 'email')) = p_email order by ordinality desc limit 1),
    (select value ->> 'role' from jsonb_array_elements(app.list(p_access -> 'domainRules')) with ordinality
     where lower(trim(value ->> 'domain')) = split_part(p_email, '@', 2) and value ->> 'role' <> 'admin'
     order by ordinality desc limit 1),
    p_access ->> 'defaultRole'
  )
$$;

-- Areas: 'ownership' is who owns what, 'people' is grants and what follows from them,
-- 'records' is everything else. An investor sees ownership only; an employee sees only
-- the rows that carry their own address; an auditor sees all and changes nothing.
create or replace function app.level_allows(p_level text, p_area text, p_write boolean) returns boolean
language sql immutable set search_path = '' as $$
  select case
    when p_level is null or p_level in ('admin', 'editor') then true
    when p_write then false
    when p_level = 'auditor' then true
    when p_level = 'investor' then p_area = 'ownership'
    else false
  end
$$;

create or replace function app.my_guest_companies() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}')
  from public.workspace_members m
  join public.sharewick_companies c on c.workspace_id = m.workspace_id
  join public.sharewick_investor_invitations i on i.company_id = c.id and i.email = (select app.my_email())
  where m.user_id = auth.uid() and m.role = 'guest'
$$;

-- Whoever worked here and is a guest now still finds the company whose options or shares they have, and in it only those.
create or replace function app.my_former_companies() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}')
  from public.workspace_members m
  join public.crewden_employees e on e.workspace_id = m.workspace_id and e.account_id = m.user_id
  join public.sharewick_companies c on c.workspace_id = m.workspace_id
  where m.user_id = auth.uid() and m.role = 'guest'
    -- Rows are found by address: one that nobody proved may be a colleague's.
    and (app.has_proven_address() or lower(trim(e.email)) = app.my_email())
    and (exists (select from public.sharewick_option_grants g where g.company_id = c.id and g.archived_at is null and lower(g.recipient_email) = app.my_email())
      or exists (select from public.sharewick_shareholders h where h.company_id = c.id and h.archived_at is null and lower(h.email) = app.my_email()))
$$;

create or replace function app.my_member_companies() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}') from public.sharewick_companies c
  where c.workspace_id = any ((select app.my_workspaces())::uuid[])
    or c.id = any ((select app.my_guest_companies() || app.my_former_companies())::uuid[])
$$;

-- The companies in which the caller may read (or change) an area. Members without a level are not
-- restricted; a guest without one sees their own rows alone.
create or replace function app.my_companies(p_area text, p_write boolean default false) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}')
  from public.workspace_members m
  join public.sharewick_companies c on c.workspace_id = m.workspace_id
  left join public.sharewick_settings s on s.company_id = c.id
  where m.user_id = auth.uid()
    and (not p_write or app.role_rank(m.role) >= 2)
    and (m.role <> 'guest' or c.id = any ((select app.my_guest_companies())::uuid[]))
    and (app.role_rank(m.role) >= 3 or app.level_allows(
      coalesce(
        app.access_level(s.settings -> 'access', (select app.my_email())),
        case m.role when 'guest' then 'employee' end
      ), p_area, p_write))
$$;

create or replace function app.my_managed_companies() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}') from public.sharewick_companies c
  where c.workspace_id = any (app.my_workspaces('admin'))
$$;

-- Records of a company. p_own names the column with a holder's address, so that people who
-- see nothing else still see their own rows.
create or replace function app.protect_company(p_table regclass, p_area text, p_own text default null) returns void
language plpgsql set search_path = '' as $$
begin
  perform app.protect_by(p_table,
    format('company_id = any ((select app.my_companies(%L))::uuid[])', p_area),
    format('company_id = any ((select app.my_companies(%L, true))::uuid[])', p_area));
  if p_own is not null then
    execute format('create policy read_own on %s for select to authenticated
      using (lower(%I) = (select app.my_email()) and company_id = any ((select app.my_member_companies())::uuid[]))',
      p_table, p_own);
  end if;
end $$;

-- Whether the caller may read (or change) an area of a company.
create or replace function public.may_use_company(p_company_id uuid, p_area text, p_write boolean default false)
returns boolean language sql stable security definer set search_path = '' as $$
  select p_company_id = any (app.my_companies(p_area, p_write))
$$;
select app.offer('public.may_use_company(uuid,text,boolean)', 'authenticated');

-- Deleting a company takes all of its records along; only workspace admins may.
create or replace function public.sharewick_delete_company(p_company_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not p_company_id = any (app.my_managed_companies()) then
    raise exception 'Only workspace admins can delete a company.' using errcode = '42501';
  end if;
  delete from public.sharewick_companies where id = p_company_id;
end $$;
select app.offer('public.sharewick_delete_company(uuid)', 'authenticated');

-- Lays a patch over the stored object. The groups of switches and defaults are merged field by
-- field, so that two people who change different ones both see theirs kept; any other key is whole.
create or replace function app.merge_settings(p_stored jsonb, p_patch jsonb) returns jsonb
language sql immutable set search_path = '' as $$
  select p_stored || coalesce(jsonb_object_agg(
    key,
    case
      when key in ('features', 'waterfall', 'equity', 'board', 'safes', 'snapshots', 'display')
        and jsonb_typeof(value) = 'object' and jsonb_typeof(p_stored -> key) = 'object'
      then (p_stored -> key) || value
      else value
    end
  ), '{}') from jsonb_each(p_patch)
$$;

-- The people who have a level of their own, without those at these addresses.
create or replace function app.people_but(p_access jsonb, variadic p_emails text[]) returns jsonb
language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(person), '[]') from jsonb_array_elements(app.list(p_access -> 'people')) person
  where coalesce(lower(trim(person ->> 'email')), '') <> all (p_emails)
$$;

-- Whoever was let into one company for a part of it must not find a later company of the workspace
-- open: there they start with their own rows alone, until an admin says otherwise.
create or replace function app.carry_limits() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_people jsonb;
begin
  select jsonb_agg(distinct jsonb_build_object('email', held.email, 'role', 'employee'))
  into v_people
  from public.sharewick_companies c
  join public.sharewick_settings s on s.company_id = c.id
  cross join lateral (
    select lower(trim(person ->> 'email')), person ->> 'role'
    from jsonb_array_elements(app.list(s.settings #> '{access,people}')) person
    union all
    -- Rules for a domain or for everyone hold people back, too; whoever adds the company sets it up.
    select lower(u.email), app.access_level(s.settings -> 'access', lower(u.email))
    from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = new.workspace_id and app.role_rank(m.role) < 3
      and m.user_id is distinct from auth.uid()
  ) held (email, level)
  where c.workspace_id = new.workspace_id and c.id <> new.id
    and held.level in ('auditor', 'investor', 'employee');
  if v_people is not null then
    insert into public.sharewick_settings (company_id, settings)
    values (new.id, jsonb_build_object('access', jsonb_build_object('people', v_people)));
  end if;
  return new;
end $$;

-- Adds a company with all of its first records and settings: everything or nothing. It runs with
-- the caller's own rights, so the row rules of each table decide as always.
create or replace function public.sharewick_add_company(
  p_workspace_id uuid, p_company jsonb, p_records jsonb default '{}', p_settings jsonb default '{}'
) returns uuid language plpgsql set search_path = '' as $$
declare
  v_company uuid := gen_random_uuid();
  v_table text;
begin
  insert into public.sharewick_companies (
    id, workspace_id, name, jurisdiction, incorporation_date, authorized_shares, option_pool_authorized, par_value
  )
  select v_company, p_workspace_id, c.name, c.jurisdiction, c.incorporation_date,
    coalesce(c.authorized_shares, 10000000), coalesce(c.option_pool_authorized, 0), c.par_value
  from jsonb_populate_record(null::public.sharewick_companies, p_company) c;
  if p_settings <> '{}' then perform public.sharewick_merge_settings(v_company, p_settings); end if;

  -- In this order, since later records point to earlier ones.
  foreach v_table in array array[
    'share_classes', 'shareholders', 'funding_rounds', 'safes', 'warrants', 'option_grants',
    'transactions', 'board_seats', 'snapshots', 'valuations'
  ] loop
    perform app.add_records(('public.sharewick_' || v_table)::regclass, v_company, p_records -> v_table);
  end loop;
  return v_company;
end $$;
select app.offer('public.sharewick_add_company(uuid,jsonb,jsonb,jsonb)', 'authenticated');

-- Invites an investor, or renews the invitation, and gives what the mail says. Without a token the
-- person is in the workspace already, as a guest of another of its companies.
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

-- All that strangers may read of a company, and only once it has published it.
create or replace function public.sharewick_public_profile(p_slug text)
returns table (slug text, company_name text, headline text, about text, website text)
language sql stable security definer set search_path = '' as $$
  select p.slug, c.name, p.headline, p.about, p.website
  from public.sharewick_public_profiles p join public.sharewick_companies c on c.id = p.company_id
  where p.slug = p_slug and p.is_published
$$;
select app.offer('public.sharewick_public_profile(text)', 'anon', 'authenticated');

-- What a message says of the link to an investor update.
create or replace function public.sharewick_introduce_update(p_token text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', link ->> 'period_label', 'company', c.name)
  from app.working_link('investor-update', p_token) link join public.sharewick_companies c on c.id = (link ->> 'company_id')::uuid
$$;
select app.offer('public.sharewick_introduce_update(text)', 'service_role');

-- Asks to follow a company and gives where the request stands. A decision is not asked for twice.
create or replace function public.sharewick_request_follow(p_slug text) returns text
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

create or replace function public.sharewick_approve_follower(p_follower_id uuid) returns void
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

-- The first records of a company carry their own dates: an import or a sample has a history.
create or replace function app.is_new_company(p_company_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.sharewick_companies where id = p_company_id and created_at = now())
$$;

-- The other companies of a workspace stay as closed to someone as they are, whatever role comes next,
-- unless an admin has named a level there.
create or replace function app.hold_elsewhere(p_company_id uuid, p_email text, p_level text) returns void
language sql set search_path = '' as $$
  select app.set_level(c.id, p_email, p_level)
  from public.sharewick_companies c
  join public.sharewick_companies here on here.workspace_id = c.workspace_id and here.id = p_company_id
  left join public.sharewick_settings s on s.company_id = c.id
  where c.id <> p_company_id
    and coalesce(app.access_level(s.settings -> 'access', p_email), 'editor') in ('admin', 'editor')
    and app.people_but(s.settings -> 'access', p_email) = app.list(s.settings #> '{access,people}')
$$;

-- Invites someone to work on a company or to audit it, with the level from the first moment on: whom no
-- rule names sees everything. Someone who is a member already keeps the level they have.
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

create or replace function public.sharewick_warn_of_expiry() returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_notice uuid;
begin
  for v in
    with latest as (
      select distinct on (company_id) * from public.sharewick_valuations
      where status = 'active' and valuation_date <= current_date
      order by company_id, is_active desc, valuation_date desc, created_at desc
    )
    select c.id as company_id, c.name, c.workspace_id, l.id, l.expiry_date, l.expiry_date - current_date as days_left,
      warning.days, app.setting('sharewick', s.settings, 'valuation_expiry', 'email_admins') = 'true' as by_mail
    from latest l
    join public.sharewick_companies c on c.id = l.company_id
    left join public.sharewick_settings s on s.company_id = l.company_id
    cross join lateral (
      -- What is no number is left out: one company's settings must not end everyone's warnings.
      select min(mark) as days from (
        select case jsonb_typeof(day) when 'number' then day::text::numeric end as mark
        from jsonb_array_elements(case jsonb_typeof(s.settings -> 'valuation_expiry' -> 'windows')
          when 'array' then s.settings -> 'valuation_expiry' -> 'windows'
          else app.setting_defaults() #> '{sharewick,valuation_expiry,windows}' end) day
      ) marks
      where mark >= l.expiry_date - current_date
    ) warning
    where l.expiry_date > current_date and warning.days is not null
      and app.setting('sharewick', s.settings, 'valuation_expiry', 'enabled') <> 'false'
      and not exists (
        select from public.sharewick_notifications n
        where n.related_entity_id = l.id and n.metadata -> 'days' = to_jsonb(warning.days))
  loop
    insert into public.sharewick_notifications
      (company_id, type, title, message, severity, related_entity_type, related_entity_id, metadata, action_url)
    values (
      v.company_id, 'valuation_expiry',
      'Valuation runs out in ' || v.days_left || case v.days_left when 1 then ' day' else ' days' end,
      'It holds until ' || to_char(v.expiry_date, 'FMMonth FMDD, YYYY') || '. Options granted later need a new one.',
      case when v.days_left <= 30 then 'warning' else 'info' end,
      'valuation', v.id, jsonb_build_object('days', v.days), '#view=compliance/overview'
    ) returning id into v_notice;
    if v.by_mail then
      perform public.schedule_work('notice-mail',
        jsonb_build_object('noticeId', v_notice, 'userId', m.user_id), now(), v_notice || ' ' || m.user_id)
      from public.workspace_members m where m.workspace_id = v.workspace_id and m.role in ('owner', 'admin');
    end if;
  end loop;
end $$;
select app.offer('public.sharewick_warn_of_expiry()', 'service_role');

-- A new company is open to those who are given a level, and to no one else in the workspace. Whoever sets it up
-- without running the workspace has the first one.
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
  perform app.settle_notation(p_workspace_id, p_company -> 'notation');
  if p_company ->> 'description' <> '' then
    update public.sharewick_companies set description = p_company ->> 'description' where id = v_id;
  end if;
  perform app.open_by_level(v_id);
  select * into v_company from public.sharewick_companies where id = v_id;
  return v_company;
end $$;
select app.offer('public.sharewick_create_company(jsonb,jsonb,uuid,jsonb)', 'authenticated');

create or replace function public.sharewick_restore_backup(
  p_company_id uuid, p_records jsonb, p_company jsonb default null, p_settings jsonb default null
) returns jsonb language plpgsql set search_path = '' as $$
declare
  v_counts jsonb := '{}';
  v_table text;
begin
  perform set_config('app.restoring', 'on', true);
  if p_company is not null then
    update public.sharewick_companies c set
      jurisdiction = p.jurisdiction, incorporation_date = p.incorporation_date,
      authorized_shares = coalesce(p.authorized_shares, c.authorized_shares), par_value = p.par_value,
      option_pool_authorized = coalesce(p.option_pool_authorized, c.option_pool_authorized),
      description = p.description
    from jsonb_populate_record(null::public.sharewick_companies, p_company) p where c.id = p_company_id;
    if not found then
      raise exception 'You may not change this company.' using errcode = '42501';
    end if;
  end if;
  if p_settings is not null then perform public.sharewick_merge_settings(p_company_id, p_settings - 'access'); end if;
  -- In this order, since later records point to earlier ones.
  foreach v_table in array app.backup_tables() loop
    v_counts := v_counts || jsonb_build_object(v_table,
      app.add_records(('public.sharewick_' || v_table)::regclass, p_company_id, p_records -> v_table));
  end loop;
  return v_counts;
end $$;
select app.offer('public.sharewick_restore_backup(uuid,jsonb,jsonb,jsonb)', 'authenticated');

-- Viewers don't read what identifies the holders, so theirs would be a backup with a gap.
-- The cost tells the embedded host, which can't look into a function, to read this on the side.
create or replace function public.sharewick_read_backup(p_company_id uuid) returns jsonb
language plpgsql stable cost 100000000 set search_path = '' as $$
declare
  v_backup jsonb;
  v_rows jsonb;
  v_table text;
begin
  if not (public.may_use_company(p_company_id, 'ownership') and public.may_use_company(p_company_id, 'people', true)
    and public.may_use_company(p_company_id, 'records')) then
    raise exception 'A backup holds everything, identity papers too. It is for people who look after the company''s records.'
      using errcode = '42501';
  end if;
  select jsonb_build_object('company', to_jsonb(c), 'settings', coalesce(s.settings, '{}') - 'access') into v_backup
  from public.sharewick_companies c left join public.sharewick_settings s on s.company_id = c.id
  where c.id = p_company_id;
  foreach v_table in array app.backup_tables() loop
    execute format('select coalesce(jsonb_agg(to_jsonb(t) order by created_at, id), ''[]'') from public.%I t
      where company_id = $1', 'sharewick_' || v_table) into v_rows using p_company_id;
    v_backup := v_backup || jsonb_build_object(v_table, v_rows);
  end loop;
  return v_backup;
end $$;
select app.offer('public.sharewick_read_backup(uuid)', 'authenticated');

-- Companies that hold the caller to the lowest level and have no record with their address.
create or replace function app.my_hidden_companies() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}') from public.sharewick_companies c
  where c.workspace_id = any ((select app.my_workspaces())::uuid[])
    and c.id <> all ((select app.my_companies('ownership'))::uuid[])
    and not exists (
      select from public.sharewick_shareholders where company_id = c.id and lower(email) = (select app.my_email())
      union all
      select from public.sharewick_option_grants where company_id = c.id and lower(recipient_email) = (select app.my_email())
      union all
      select from public.sharewick_safes where company_id = c.id and lower(investor_email) = (select app.my_email())
      union all
      select from public.sharewick_warrants where company_id = c.id and lower(holder_email) = (select app.my_email()))
$$;

-- Chooses the books of a company and the accounts for what its grants cost. Asks for rights on both sides.
create or replace function public.sharewick_link_finance(
  p_company_id uuid, p_finance_company_id uuid, p_expense_account_id uuid, p_equity_account_id uuid
) returns setof public.sharewick_companies language plpgsql security definer set search_path = '' as $$
declare v_company public.sharewick_companies;
begin
  if not coalesce(p_company_id = any (app.my_companies('ownership', true)), false) then
    raise exception 'Your role in this company doesn''t allow this.' using errcode = '42501';
  end if;
  perform app.require_finance(p_finance_company_id, 'accounting.post');
  select * into v_company from public.sharewick_companies where id = p_company_id;
  -- Postings under way end first.
  perform app.lock_books(coalesce(v_company.ledgra_company_id, p_finance_company_id));
  select * into v_company from public.sharewick_companies where id = p_company_id for update;
  if v_company.workspace_id <> (select workspace_id from public.ledgra_companies where id = p_finance_company_id) then
    raise exception 'Choose a finance company of the same workspace.' using errcode = '23514';
  elsif v_company.ledgra_company_id <> p_finance_company_id and exists (
    select from public.sharewick_journal_postings where sharewick_company_id = p_company_id and status = 'posted'
  ) then
    raise exception 'Postings stand in the books of the company chosen before, so it stays.' using errcode = 'PT409';
  elsif not exists (select from public.ledgra_accounts
      where id = p_expense_account_id and company_id = p_finance_company_id and account_type = 'expense' and is_active)
    or not exists (select from public.ledgra_accounts
      where id = p_equity_account_id and company_id = p_finance_company_id and account_type = 'equity' and is_active)
  then
    raise exception 'Choose an expense account and an equity account that are in use.' using errcode = '23514';
  end if;
  return query update public.sharewick_companies
    set ledgra_company_id = p_finance_company_id, ledgra_sbc_expense_account_id = p_expense_account_id,
      ledgra_apic_account_id = p_equity_account_id
    where id = p_company_id returning *;
end $$;
select app.offer('public.sharewick_link_finance(uuid,uuid,uuid,uuid)', 'authenticated');

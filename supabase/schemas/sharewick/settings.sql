-- People who see only a part of the company find themselves alone in the list. Whoever is here for what is left of their time
-- has the lowest level, whatever they had then.
create or replace function public.sharewick_read_settings(p_company_ids uuid[])
returns table (company_id uuid, settings jsonb)
language sql stable security definer set search_path = '' as $$
  with former as (
    select id from unnest(app.my_former_companies()) id where id <> all (app.my_guest_companies())
  )
  select c.id, case
    when f.id is null and (c.id = any ((select app.my_companies('records'))::uuid[]) or not s.settings ? 'access') then s.settings
    else coalesce(s.settings, '{}') || jsonb_build_object('access', jsonb_build_object('people', jsonb_build_array(
      jsonb_build_object('email', app.my_email(), 'role', case
        when f.id is null then app.access_level(s.settings -> 'access', app.my_email()) else 'employee' end))))
  end
  from public.sharewick_companies c left join former f on f.id = c.id left join public.sharewick_settings s on s.company_id = c.id
  where c.id = any (p_company_ids) and c.id = any ((select app.my_member_companies())::uuid[]) and (s.company_id is not null or f.id is not null)
$$;
select app.offer('public.sharewick_read_settings(uuid[])', 'authenticated');

-- Who signs grants for the company, as settings say it.
create or replace function app.company_signer(p_settings jsonb) returns text language sql immutable set search_path = '' as $$
  select concat_ws(' | ', coalesce(s ->> 'board_signer_name', ''), lower(coalesce(s ->> 'board_signer_email', '')), coalesce(s ->> 'require_signature', 'true'))
  from (select p_settings -> 'grant_signing' as s) signing
$$;

-- Who may see what, and who signs, is for admins to decide.
create or replace function public.sharewick_merge_settings(p_company_id uuid, p_patch jsonb) returns public.sharewick_settings
language plpgsql security definer set search_path = '' as $$
declare v_row public.sharewick_settings;
begin
  if not p_company_id = any (app.my_companies('records', true)) then
    raise exception 'You can''t change this company''s settings.' using errcode = '42501';
  end if;
  if p_patch ? 'access' and not p_company_id = any (app.my_managed_companies()) then
    raise exception 'Only workspace admins decide who sees what.' using errcode = '42501';
  elsif p_patch ? 'grant_signing' and not p_company_id = any (app.my_managed_companies()) and not app.is_new_company(p_company_id)
    and app.company_signer(p_patch) <> app.company_signer((select settings from public.sharewick_settings where company_id = p_company_id))
  then
    raise exception 'Only workspace admins decide who signs for the company.' using errcode = '42501';
  end if;
  insert into public.sharewick_settings as s (company_id, settings) values (p_company_id, p_patch)
  on conflict (company_id) do update set settings = app.merge_settings(s.settings, excluded.settings)
  returning * into v_row;
  return v_row;
end $$;
select app.offer('public.sharewick_merge_settings(uuid,jsonb)', 'authenticated');

-- Levels hang on addresses, and people can change theirs: the level they were held to moves along.
create or replace function app.follow_access_level() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.sharewick_settings s set settings = jsonb_set(s.settings, '{access,people}',
    app.people_but(s.settings -> 'access', lower(old.email), lower(new.email))
      || jsonb_build_object('email', lower(new.email), 'role', held.level))
  from (
    select s.id, app.access_level(s.settings -> 'access', lower(old.email)) as level
    from public.workspace_members m
    join public.sharewick_companies c on c.workspace_id = m.workspace_id
    join public.sharewick_settings s on s.company_id = c.id
    where m.user_id = new.id
  ) held
  where s.id = held.id and held.level is not null;
  return new;
end $$;

-- Notes the invitation, and the level in the company's settings, where the page reads it too.
create or replace function app.admit_investor(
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

create or replace function app.set_level(p_company_id uuid, p_email text, p_level text) returns void
language plpgsql set search_path = '' as $$
declare v_access jsonb;
begin
  insert into public.sharewick_settings (company_id) values (p_company_id) on conflict (company_id) do nothing;
  select coalesce(settings -> 'access', '{}') into v_access from public.sharewick_settings
  where company_id = p_company_id for update;
  update public.sharewick_settings set settings = settings || jsonb_build_object('access',
    v_access || jsonb_build_object('people', app.people_but(v_access, p_email)
      || jsonb_build_object('email', p_email, 'role', p_level, 'addedAt', now())))
  where company_id = p_company_id;
end $$;

-- A level that lets someone work on the records needs a role that does. Whoever is given one becomes an
-- editor of the workspace; without it the page would show a level that the database refuses.
create or replace function app.follow_level() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_before jsonb := case when tg_op = 'UPDATE' then app.list(old.settings #> '{access,people}') else '[]' end;
  v record;
begin
  for v in
    select someone.*
    from public.sharewick_companies c
    join (
      select m.workspace_id, m.id, m.role, lower(u.email) as email
      from public.workspace_members m join auth.users u on u.id = m.user_id
      union all
      select workspace_id, id, role, email from public.workspace_invitations
      where accepted_at is null and not by_domain
    ) someone on someone.workspace_id = c.workspace_id and someone.role in ('viewer', 'guest')
    join lateral jsonb_array_elements(app.list(new.settings #> '{access,people}')) person
      on lower(trim(person ->> 'email')) = someone.email
    where c.id = new.company_id and person ->> 'role' in ('admin', 'editor')
      and not v_before @> jsonb_build_array(jsonb_build_object('email', person -> 'email', 'role', person -> 'role'))
  loop
    perform app.hold_elsewhere(new.company_id, v.email, case v.role when 'viewer' then 'auditor' else 'employee' end);
    update public.workspace_members set role = 'editor' where id = v.id;
    update public.workspace_invitations set role = 'editor' where id = v.id;
  end loop;
  return new;
end $$;

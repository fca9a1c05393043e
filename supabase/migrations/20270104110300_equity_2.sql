-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.my_narrow_workspaces() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct workspace_id), '{}') from public.sharewick_companies
  where workspace_id = any ((select app.my_workspaces())::uuid[]) and workspace_id not in (
    select workspace_id from public.sharewick_companies where id = any ((select app.my_companies('ownership'))::uuid[]))
    and id = any ((select app.my_member_companies())::uuid[])
$$;

create or replace function app.my_finance_roles() returns table (company_id uuid, role text, permissions jsonb)
language sql stable security definer set search_path = '' as $$
  select c.id,
    case
      when app.role_rank(w.role) >= 3 then 'ledgra_admin'
      when m.id is not null then m.role
      when w.role = 'guest' or w.workspace_id = any ((select app.my_partly_seen_workspaces())::uuid[]) then null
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

create or replace function app.my_closed_companies() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}')
  from public.workspace_members m
  join public.sharewick_companies c on c.workspace_id = m.workspace_id
  join public.sharewick_settings s on s.company_id = c.id
  where m.user_id = auth.uid() and app.role_rank(m.role) < 3
    and app.access_level(s.settings -> 'access', (select app.my_email())) = 'none'
$$;

create or replace function app.my_member_companies() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}') from public.sharewick_companies c
  where (c.workspace_id = any ((select app.my_workspaces())::uuid[])
      or c.id = any ((select app.my_guest_companies())::uuid[]))
    and c.id <> all ((select app.my_closed_companies())::uuid[])
$$;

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
    -- As it is in a company that nobody has set up yet.
    and s.settings -> 'access' <> '{"people": [], "defaultRole": "none"}'
    and held.level in ('auditor', 'investor', 'employee');
  select coalesce(v_people, '[]') || coalesce(jsonb_agg(jsonb_build_object('email', lower(u.email), 'role', 'editor')), '[]')
  into v_people
  from public.workspace_members m join auth.users u on u.id = m.user_id
  where m.workspace_id = new.workspace_id and m.user_id = auth.uid() and app.role_rank(m.role) < 3;
  insert into public.sharewick_settings (company_id, settings)
  values (new.id, jsonb_build_object('access', jsonb_build_object('people', v_people, 'defaultRole', 'none')));
  return new;
end $$;

create or replace function public.sharewick_read_settings(p_company_ids uuid[])
returns table (company_id uuid, settings jsonb)
language sql stable security definer set search_path = '' as $$
  select s.company_id, case
    -- Enough to say that the company is closed to them.
    when s.company_id = any ((select app.my_closed_companies())::uuid[]) then '{"access": {"defaultRole": "none"}}'
    when s.company_id = any ((select app.my_companies('records'))::uuid[]) or not s.settings ? 'access' then s.settings
    else s.settings || jsonb_build_object('access', jsonb_build_object('people', jsonb_build_array(
      jsonb_build_object('email', app.my_email(), 'role', app.access_level(s.settings -> 'access', app.my_email())))))
  end
  from public.sharewick_settings s
  where s.company_id = any (p_company_ids) and (s.company_id = any ((select app.my_member_companies())::uuid[])
    or s.company_id = any ((select app.my_closed_companies())::uuid[]))
$$;

select app.offer('public.sharewick_read_settings(uuid[])', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

-- Until now, a member without a level saw everything. Those who are there, or invited, keep what they have.
insert into public.sharewick_settings (company_id)
select id from public.sharewick_companies on conflict (company_id) do nothing;
with people as (
  select m.workspace_id, lower(u.email) as email, m.role
  from public.workspace_members m join auth.users u on u.id = m.user_id
  union
  select workspace_id, lower(email), role from public.workspace_invitations where accepted_at is null and email is not null
), kept as (
  select c.id, jsonb_agg(jsonb_build_object(
    'email', p.email, 'role', case p.role when 'editor' then 'editor' else 'auditor' end)) as people
  from public.sharewick_companies c
  join public.sharewick_settings s on s.company_id = c.id
  join people p on p.workspace_id = c.workspace_id
  where p.role in ('viewer', 'editor') and app.access_level(s.settings -> 'access', p.email) is null
  group by c.id
)
update public.sharewick_settings s
set settings = s.settings || jsonb_build_object('access',
  coalesce(s.settings -> 'access', '{}') || jsonb_build_object('defaultRole', 'none', 'people',
    app.list(s.settings #> '{access,people}') || coalesce((select people from kept where id = s.company_id), '[]')))
where s.settings #> '{access,defaultRole}' is null;

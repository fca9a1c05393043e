-- What apps answer when the core asks: see app.answer.
create table app.answers (
  question text not null,
  app text not null,
  function text not null,
  -- Where one answer is enough, the first counts.
  place int generated always as identity,
  primary key (question, app)
);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.invite_by_domain();

create or replace function public.make_api_key(
  p_app text, p_workspace_id uuid, p_name text, p_scopes text[] default '{read}',
  p_calls_per_minute integer default 60, p_expires_at timestamptz default null
) returns text language plpgsql security definer set search_path = '' as $$
declare v_key text := p_app || '_' || replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
begin
  if not p_workspace_id = any (app.my_workspaces('admin')) or p_workspace_id = any (app.ask_where('held_back')) then
    raise exception 'Only an admin can make keys.' using errcode = '42501';
  end if;
  insert into public.api_keys (workspace_id, app, name, masked, digest, scopes, calls_per_minute, expires_at)
  values (p_workspace_id, p_app, trim(p_name), left(v_key, length(p_app) + 5) || '…' || right(v_key, 4),
    encode(sha256(v_key::bytea), 'hex'), p_scopes, p_calls_per_minute, p_expires_at);
  return v_key;
end $$;

select app.offer('public.make_api_key(text,uuid,text,text[],integer,timestamp with time zone)', 'authenticated');

create or replace function app.answer(p_question text, p_app text, p_function text) returns void language plpgsql set search_path = '' as $$
begin
  perform format('%s(jsonb)', p_function)::regprocedure;
  insert into app.answers (question, app, function) values (p_question, p_app, p_function);
end $$;

create or replace function app.ask(p_question text, p_about jsonb default '{}') returns table (app text, answer jsonb)
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in select a.app, a.function from app.answers a where question = p_question order by place loop
    app := v.app;
    execute format('select %s($1)', v.function) into answer using p_about;
    if answer is not null then return next; end if;
  end loop;
end $$;

create or replace function app.ask_where(p_question text) returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct id::uuid), '{}') from app.ask(p_question) a cross join jsonb_array_elements_text(a.answer) id
$$;

create or replace function app.place_invited_to(p_invitation public.workspace_invitations) returns text
language sql stable set search_path = '' as $$
  select coalesce(
    (select answer #>> '{}' from app.ask('invited_to', to_jsonb(p_invitation)) limit 1),
    (select name from public.workspaces where id = p_invitation.workspace_id))
$$;

create or replace function public.my_workspace_invitations() returns table (
  id uuid, token text, workspace_name text, inviter_name text, role text,
  created_at timestamptz, expires_at timestamptz
) language sql volatile security definer set search_path = '' as $$
  select count(*) from app.ask('invites');
  select i.id, case when app.has_proven_address() then i.token end, app.place_invited_to(i),
    coalesce(p.display_name, p.email, 'Someone'), i.role, i.created_at, i.expires_at
  from public.workspace_invitations i
  left join public.profiles p on p.user_id = i.invited_by
  where i.accepted_at is null and i.email = (select lower(u.email) from auth.users u where u.id = auth.uid())
  order by i.created_at desc
$$;

select app.offer('public.my_workspace_invitations()', 'authenticated');

create or replace function app.leaves_as_guest(p_workspace_id uuid, p_user_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from app.ask('keeps_guest', jsonb_build_object('workspace_id', p_workspace_id, 'user_id', p_user_id)) where answer = 'true')
$$;

create or replace function app.end_ways_back() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_email constant text := (select lower(email) from auth.users where id = old.user_id);
begin
  if old.user_id = auth.uid() then return null; end if;
  -- What they sent may be to another address of their own. Guests see single companies only, and stay invited.
  delete from public.workspace_invitations
  where workspace_id = old.workspace_id and accepted_at is null
    and (email = v_email or invited_by = old.user_id and role <> 'guest');
  return null;
end $$;

create or replace function app.my_colleagues() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct user_id), '{}') from public.workspace_members
  where workspace_id = any ((select app.my_workspaces())::uuid[])
    and (role <> 'guest' or workspace_id <> all ((select app.ask_where('without_guests'))::uuid[]))
    and (role in ('owner', 'admin') or workspace_id <> all ((select app.ask_where('under_admins'))::uuid[]))
$$;

create or replace function app.name_workspace(p_workspace_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.workspaces w set name = named.name
  from (
    select trim(name) as name
    from app.ask('named_things', jsonb_build_object('workspace_id', p_workspace_id)) a
    cross join jsonb_to_recordset(a.answer) named (id uuid, name text, created_at timestamptz)
    where trim(name) <> '' order by created_at, id limit 1
  ) named
  where w.id = p_workspace_id and not w.is_named and w.name <> named.name
$$;

create or replace function public.my_guest_apps(p_workspace_id uuid) returns text[]
language sql stable security definer set search_path = '' as $$
  select array(select app from app.ask('opens_to_guest', jsonb_build_object('workspace_id', p_workspace_id)) where answer = 'true')
$$;

select app.offer('public.my_guest_apps(uuid)', 'authenticated');

create or replace function app.crewden_opens_to_guest(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(exists (
    select from public.crewden_employees
    where workspace_id = (p_about ->> 'workspace_id')::uuid and id = any ((select app.my_paper_people())::uuid[])))
$$;

create or replace function app.crewden_keeps_guest(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(exists (
    select from public.workspace_members m
    join public.crewden_employees e on e.workspace_id = m.workspace_id and e.account_id = m.user_id
    where m.workspace_id = (p_about ->> 'workspace_id')::uuid and m.user_id = (p_about ->> 'user_id')::uuid
      and m.role <> 'guest' and e.employment_status = any ('{terminated,resigned}')))
$$;

create or replace function app.fiscora_opens_to_guest(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(exists (
    select from app.my_finance_roles() r join public.ledgra_companies c on c.id = r.company_id
    where c.workspace_id = (p_about ->> 'workspace_id')::uuid and r.role is not null))
$$;

create or replace function app.fiscora_invited_to(p_invitation jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(name) from public.ledgra_companies
  where id = (p_invitation ->> 'company_id')::uuid and workspace_id = (p_invitation ->> 'workspace_id')::uuid
$$;

create or replace function app.fiscora_named_things(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_agg(jsonb_build_object('id', id, 'name', name, 'created_at', created_at)) from public.ledgra_companies
  where workspace_id = (p_about ->> 'workspace_id')::uuid and not coalesce(settings ? 'demo', false)
$$;

create or replace function app.sharewick_held_back(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(app.my_reduced_workspaces())
$$;

create or replace function app.sharewick_without_guests(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(app.my_partly_closed_workspaces())
$$;

create or replace function app.sharewick_under_admins(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(app.my_narrow_workspaces())
$$;

create or replace function app.sharewick_opens_to_guest(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(exists (
    select from public.sharewick_companies
    where workspace_id = (p_about ->> 'workspace_id')::uuid and id = any (app.my_guest_companies() || app.my_former_companies())))
$$;

create or replace function app.sharewick_invited_to(p_invitation jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(coalesce(
    (select name from public.sharewick_companies
      where id = (p_invitation ->> 'company_id')::uuid and workspace_id = (p_invitation ->> 'workspace_id')::uuid),
    (select min(c.name) from public.sharewick_investor_invitations s join public.sharewick_companies c on c.id = s.company_id
      where p_invitation ->> 'role' = 'guest' and c.workspace_id = (p_invitation ->> 'workspace_id')::uuid and s.email = p_invitation ->> 'email')))
$$;

create or replace function app.sharewick_named_things(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_agg(jsonb_build_object('id', c.id, 'name', c.name, 'created_at', c.created_at))
  from public.sharewick_companies c left join public.sharewick_settings s on s.company_id = c.id
  where c.workspace_id = (p_about ->> 'workspace_id')::uuid and not coalesce(s.settings ? 'demo', false)
$$;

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

create or replace function app.end_investor_invitations() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if old.user_id is distinct from auth.uid() then
    delete from public.sharewick_investor_invitations i using public.sharewick_companies c, auth.users u
    where c.id = i.company_id and c.workspace_id = old.workspace_id and u.id = old.user_id and i.email = lower(u.email);
  end if;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.answer('opens_to_guest', 'sharewick', 'app.sharewick_opens_to_guest'),
  app.answer('opens_to_guest', 'fiscora', 'app.fiscora_opens_to_guest'),
  app.answer('opens_to_guest', 'crewden', 'app.crewden_opens_to_guest'),
  app.answer('keeps_guest', 'crewden', 'app.crewden_keeps_guest'),
  app.answer('invites', 'sharewick', 'app.invite_by_domain'),
  app.answer('invited_to', 'fiscora', 'app.fiscora_invited_to'),
  app.answer('invited_to', 'sharewick', 'app.sharewick_invited_to'),
  app.answer('named_things', 'sharewick', 'app.sharewick_named_things'),
  app.answer('named_things', 'fiscora', 'app.fiscora_named_things'),
  app.answer('held_back', 'sharewick', 'app.sharewick_held_back'),
  app.answer('without_guests', 'sharewick', 'app.sharewick_without_guests'),
  app.answer('under_admins', 'sharewick', 'app.sharewick_under_admins');
create trigger end_investor_invitations after delete on public.workspace_members
  for each row execute function app.end_investor_invitations();

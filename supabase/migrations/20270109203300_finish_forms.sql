-- People who don't work here are let in to an author's forms.

alter table public.inquira_members
  alter column user_id drop not null,
  -- Of somebody who was invited, until they come and afterwards.
  add column email text check (length(email) <= 320),
  add column expires_at timestamptz,
  add unique (workspace_id, owner_id, email),
  add check (num_nonnulls(user_id, email) > 0);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.lets_guest_read(p_list text, p_workspace_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from app.ask('list_for_guest', jsonb_build_object('workspace_id', p_workspace_id, 'list', p_list)) where answer = 'true')
$$;

grant execute on function app.lets_guest_read(text, uuid) to authenticated;

create or replace function app.require_kept_list(p_list app.kept_lists, p_scope uuid) returns void
language plpgsql stable set search_path = '' as $$
declare v_is_open boolean;
begin
  execute format('select exists (select from public.%I where id = $1)', p_list.parent) into v_is_open using p_scope;
  v_is_open := v_is_open and (p_list.parent <> 'workspaces' or p_scope = any (app.my_workspaces()) or app.lets_guest_read(p_list.list, p_scope));
  if not v_is_open then
    raise exception 'This isn''t shared with you any more, or it no longer exists.' using errcode = '42501';
  end if;
end $$;

create or replace function app.my_form_authors(p_least text default 'viewer') returns text[]
language sql stable security definer set search_path = '' as $$
  with places as (select unnest(app.my_workspaces(case p_least when 'editor' then 'editor' else 'guest' end)) as id)
  select coalesce(array_agg(place), '{}') from (
    select id || ' ' || auth.uid() as place from places
    union all
    select m.workspace_id || ' ' || m.owner_id from public.inquira_members m join places on places.id = m.workspace_id
    where m.user_id = auth.uid() and array_position('{viewer,commenter,editor}', m.role) >= array_position('{viewer,commenter,editor}', p_least)) p
$$;

create or replace function public.inquira_invite(p_workspace_id uuid, p_email text, p_role text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_open public.workspace_invitations;
  v_letter jsonb;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only those who make forms here can invite people to them.' using errcode = '42501';
  elsif p_role <> all ('{viewer,commenter}') then
    raise exception 'Whoever changes forms needs a place in the workspace.' using errcode = 'PT422';
  end if;
  select * into v_open from public.workspace_invitations where workspace_id = p_workspace_id and email = v_email and accepted_at is null;
  if v_open.app is distinct from 'inquira' or v_open.role <> 'guest' or v_open.invited_by is distinct from auth.uid() then
    -- Its link opens what others invited them to, and so is none of the caller's. Once it is taken up, the forms are open too.
    if v_open.expires_at <= now() then
      raise exception 'The invitation that % has from somebody else has expired. Ask an admin to send it again.', v_email using errcode = 'PT409';
    end if;
  else
    v_open := null;
  end if;
  v_letter := case when v_open.id is null then app.invite_guest(p_workspace_id, v_email, 'inquira') else app.invitation_letter(p_workspace_id, null) end;
  insert into public.inquira_members as m (workspace_id, owner_id, user_id, email, role, expires_at)
  values (p_workspace_id, auth.uid(), app.guest_with(p_workspace_id, v_email), v_email, p_role,
    coalesce(v_open.expires_at, (select expires_at from public.workspace_invitations where token = v_letter ->> 'token')))
  on conflict (workspace_id, owner_id, email) do update set role = excluded.role, user_id = coalesce(m.user_id, excluded.user_id), expires_at = excluded.expires_at;
  return v_letter;
end $$;

select app.offer('public.inquira_invite(uuid,text,text)', 'authenticated');

create or replace function app.inquira_let_in() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.email <> app.my_email() then return null; end if;
  delete from public.inquira_members m where workspace_id = new.workspace_id and email = new.email and user_id is null
    and (owner_id = auth.uid() or exists (
      select from public.inquira_members o where o.workspace_id = m.workspace_id and o.owner_id = m.owner_id and o.user_id = auth.uid()));
  update public.inquira_members set user_id = auth.uid(), expires_at = null
  where workspace_id = new.workspace_id and email = new.email and user_id is null;
  return null;
end $$;

create or replace function app.inquira_take_back() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.workspace_invitations i using gone g
  where g.user_id is null and i.workspace_id = g.workspace_id and i.email = g.email and i.accepted_at is null and i.role = 'guest' and i.app = 'inquira'
    and not exists (select from public.inquira_members m where m.workspace_id = g.workspace_id and m.email = g.email);
  return null;
end $$;

create or replace function app.inquira_opens_to_guest(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(exists (select from public.inquira_members where workspace_id = (p_about ->> 'workspace_id')::uuid and user_id = auth.uid()))
$$;

create or replace function app.inquira_list_for_guest(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select app.inquira_opens_to_guest(p_about) where p_about ->> 'list' = 'inquira_forms'
$$;

create or replace function app.inquira_invited_to(p_invitation jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(format('%s’s forms', app.person_label((p_invitation ->> 'invited_by')::uuid)))
  where p_invitation ->> 'app' = 'inquira' and p_invitation ->> 'role' = 'guest'
$$;

create or replace function public.inquira_open(p_slug text, p_network text, p_version_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_form public.inquira_forms;
  v_version public.inquira_versions;
  v_next uuid;
begin
  select * into v_form from public.inquira_forms where slug = p_slug;
  if v_form.id is null or not app.inquira_is_open(v_form) then return null; end if;
  select * into v_version from public.inquira_versions where id = p_version_id and form_id = v_form.id;
  if v_version.id is null then
    -- Drawn once: within the query, each version would be compared with another draw.
    v_next := app.inquira_next_version(v_form);
    select * into v_version from public.inquira_versions where id = v_next;
    if app.let_visitor('form ' || v_form.id || ' seen', p_network, 1000) then
      insert into public.inquira_form_views as v (form_id, version_id, day)
      values (v_form.id, v_version.id, app.workspace_day(v_form.workspace_id))
      on conflict (form_id, version_id, day) do update set views = v.views + 1;
    end if;
  end if;
  return jsonb_build_object('version_id', v_version.id, 'snapshot', v_version.form_snapshot);
end $$;

select app.offer('public.inquira_open(text,text,uuid)', 'service_role');

create or replace function public.inquira_publish(p_form_id uuid) returns public.inquira_forms
language plpgsql security definer set search_path = '' as $$
declare
  v_form public.inquira_forms := app.inquira_form(p_form_id);
  v_last public.inquira_versions;
  v_snapshot jsonb;
  v_twice text;
begin
  if exists (select from public.inquira_trash where form_id = p_form_id) then
    raise exception 'This form is in the trash. Restore it first.' using errcode = 'PT409';
  elsif v_form.status = 'published' and exists (select from public.inquira_tests where form_id = p_form_id and status = 'running') then
    raise exception 'A test gives visitors the versions that it compares. Pause or end it first, or nobody would see your changes.' using errcode = 'PT409';
  elsif not exists (
    select from jsonb_array_elements(v_form.questions) q where q ->> 'type' <> all ('{welcome,thankyou,statement,section}'))
  then
    raise exception 'Add a question first.' using errcode = 'PT422';
  end if;
  -- Answers hold the option's words: of two that are called the same, nobody could tell which was chosen.
  select coalesce(nullif(q ->> 'title', ''), 'Untitled') into v_twice from jsonb_array_elements(v_form.questions) q
  where (select count(*) > count(distinct o) from jsonb_array_elements_text(app.list(q -> 'options')) o) limit 1;
  if v_twice is not null then
    raise exception 'Two options of “%” are called the same. Name one of them anew.', left(v_twice, 100) using errcode = 'PT422';
  end if;
  v_snapshot := jsonb_build_object('title', v_form.title, 'description', v_form.description, 'questions', v_form.questions, 'theme', v_form.theme,
    'logic_rules', v_form.logic_rules, 'settings', v_form.settings, 'language', v_form.language,
    'languages', (
      select coalesce(jsonb_agg(jsonb_build_object('code', language_code, 'name', language_name, 'nativeName', native_name) order by created_at, id), '[]')
      from public.inquira_form_languages where form_id = p_form_id and is_active),
    'translations', (
      select coalesce(jsonb_object_agg(language_code, texts), '{}') from (
        select language_code, jsonb_object_agg(string_key, string_value) as texts from public.inquira_translations t
        where form_id = p_form_id and string_value <> ''
          and exists (select from public.inquira_form_languages l where l.form_id = t.form_id and l.language_code = t.language_code and is_active)
        group by language_code) l));
  select * into v_last from public.inquira_versions where form_id = p_form_id order by version_number desc limit 1;
  if v_last.form_snapshot is distinct from v_snapshot then
    insert into public.inquira_versions (form_id, version_number, form_snapshot, created_by)
    values (p_form_id, coalesce(v_last.version_number, 0) + 1, v_snapshot, auth.uid()) returning * into v_last;
  end if;
  update public.inquira_forms set status = 'published', published_at = now(), closed_at = null, version_id = v_last.id,
    slug = coalesce(slug, concat_ws('-', nullif(trim('-' from left(regexp_replace(lower(title), '[^a-z0-9]+', '-', 'g'), 40)), ''),
      left(replace(gen_random_uuid()::text, '-', ''), 10)))
  where id = p_form_id returning * into v_form;
  perform app.happened(v_form, 'published', '{}', jsonb_build_object('version', v_last.version_number));
  perform app.inquira_tell('form.published', v_form);
  return v_form;
end $$;

select app.offer('public.inquira_publish(uuid)', 'authenticated');

create or replace function public.inquira_languages(p_workspace_id uuid)
returns table (form_id uuid, language_code text, is_active boolean, string_keys text[], changed_at timestamptz)
language sql stable set search_path = '' as $$
  select l.form_id, l.language_code, l.is_active, coalesce(t.string_keys, '{}'), t.changed_at
  from public.inquira_forms f join public.inquira_form_languages l on l.form_id = f.id
  left join lateral (
    select array_agg(string_key) filter (where trim(string_value) <> '') as string_keys, max(updated_at) as changed_at
    from public.inquira_translations where form_id = l.form_id and language_code = l.language_code) t on true
  where f.workspace_id = p_workspace_id and f.user_id = auth.uid()
  order by l.form_id, l.language_code
$$;

select app.offer('public.inquira_languages(uuid)', 'authenticated');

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
set check_function_bodies = on;
-- End of the functions.

-- The rest is written by inquira_invite, and by taking up its invitation.
revoke insert, update on public.inquira_members from authenticated;
grant insert (id, workspace_id, owner_id, user_id, role), update (role) on public.inquira_members to authenticated;
drop policy read on public.inquira_members;
create policy read on public.inquira_members for select to authenticated
  using ((select auth.uid()) in (owner_id, user_id) and workspace_id = any ((select app.my_workspaces('guest'))::uuid[]));
drop policy own on public.inquira_members;
create policy remove on public.inquira_members for delete to authenticated
  using (owner_id = (select auth.uid()) and workspace_id = any ((select app.my_workspaces('editor'))::uuid[]));
create policy add on public.inquira_members for insert to authenticated
  with check (owner_id = (select auth.uid()) and workspace_id = any ((select app.my_workspaces('editor'))::uuid[]) and exists (
    select from public.workspace_members m where m.workspace_id = inquira_members.workspace_id and m.user_id = inquira_members.user_id and m.role <> 'guest'));
create policy change on public.inquira_members for update to authenticated
  using (owner_id = (select auth.uid()) and workspace_id = any ((select app.my_workspaces('editor'))::uuid[]))
  -- Guests change nothing here.
  with check (role <> 'editor' or email is null);
create trigger take_back after delete on public.inquira_members referencing old table as gone
  for each statement execute function app.inquira_take_back();
create trigger let_in_to_forms after update of accepted_at on public.workspace_invitations for each row
  when (new.accepted_at is not null) execute function app.inquira_let_in();
select app.answer('opens_to_guest', 'inquira', 'app.inquira_opens_to_guest'), app.answer('invited_to', 'inquira', 'app.inquira_invited_to'),
  app.answer('list_for_guest', 'inquira', 'app.inquira_list_for_guest');
-- Guests hear which of the workspace's forms changed, and read those that are open to them.
create policy inquira_guests on public.kept_changes for select to authenticated
  using (list = 'inquira_forms' and scope_id in (select workspace_id from public.inquira_members where user_id = (select auth.uid())));

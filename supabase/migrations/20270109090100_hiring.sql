-- People are known by their account. Those whom their address told apart until now keep their record.
update public.crewden_employees e set account_id = known.user_id
from (
  select distinct on (p.workspace_id, u.id) p.id, u.id as user_id
  from public.crewden_employees p
  join auth.users u on lower(u.email) = lower(trim(p.email)) and u.email_confirmed_at > u.created_at + interval '1 second'
  join public.workspace_members m on m.workspace_id = p.workspace_id and m.user_id = u.id and m.role <> 'guest'
  where p.account_id is null and p.employment_status <> all ('{terminated,resigned}')
    and not exists (select from public.crewden_employees o where o.workspace_id = p.workspace_id and o.account_id = u.id)
  order by p.workspace_id, u.id, p.created_at, p.id
) known where e.id = known.id;
drop trigger tie_leaver on public.crewden_employees;

-- Each earlier time that somebody worked here. The one that goes on, or was the last, stands in their record.
create table public.crewden_employments (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  employee_id uuid not null,
  -- Not known of those who had returned before earlier times were kept.
  first_day date,
  last_day date not null check (last_day >= first_day),
  left_as text not null check (left_as in ('resigned', 'terminated')),
  created_at timestamptz not null default now(),
  foreign key (employee_id, workspace_id) references public.crewden_employees (id, workspace_id) on delete cascade,
  unique (employee_id, last_day)
);
create index on public.crewden_employments (workspace_id);
insert into public.crewden_employments (workspace_id, employee_id, last_day, left_as)
select workspace_id, id, termination_date, 'resigned' from public.crewden_employees where termination_date < hire_date;
update public.crewden_employees set termination_date = null where termination_date < hire_date;

-- Papers about somebody's work tell what they earn.
alter table public.scrivana_documents add column is_personal boolean not null default false;
alter table public.inkseal_documents add column is_personal boolean not null default false;
update public.scrivana_documents set is_personal = true where category = 'People';
create index on public.scrivana_documents (workspace_id) where is_personal;
create index on public.inkseal_documents (workspace_id) where is_personal;

-- Complaints without a name of which nobody has been told yet. Only functions of the database read it.
create table app.untold_cases (
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  what text not null,
  place text not null
);
create index on app.untold_cases (workspace_id);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.protect_personal(regclass,text);

drop function app.tie_leaver();

create or replace function app.my_closed_documents() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(d.id), '{}') from public.scrivana_documents d
  where d.is_personal and d.workspace_id = any (app.my_workspaces()) and d.workspace_id <> all (app.my_pay_workspaces('payroll.view'))
    and d.created_by is distinct from auth.uid()
    and not exists (select from public.scrivana_approvals a where a.document_id = d.id and a.approver_id = auth.uid())
    and not exists (select from public.scrivana_recipients r where r.document_id = d.id and lower(r.email) = app.my_email() and app.has_proven_address())
    and not exists (select from public.inkseal_documents a where a.id = d.agreement_id and a.owner_id = auth.uid())
$$;

create or replace function app.my_closed_agreements() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(d.id), '{}') from public.inkseal_documents d
  where d.is_personal and d.workspace_id = any (app.my_workspaces()) and d.workspace_id <> all (app.my_pay_workspaces('payroll.view'))
    and not app.is_own_agreement(d)
    and not exists (select from public.inkseal_signers s where s.document_id = d.id and lower(s.email) = app.my_email() and app.has_proven_address())
    and not exists (
      select from public.inkseal_workflow_runs r join public.inkseal_workflow_step_results s on s.run_id = r.id
      where r.document_id = d.id and s.approver_id = auth.uid())
$$;

create or replace function app.my_closed_agreement_files() returns text[] language sql stable security definer set search_path = '' as $$
  with closed as (select unnest(app.my_closed_agreements()) as id)
  select coalesce(array_agg(path), '{}') from (
    select split_part(split_part(file, '/inkseal-documents/', 2), '?', 1) from (
      select unnest(array[file_url, signed_file_url]) from public.inkseal_documents join closed using (id)
      union all select v.file_url from public.inkseal_document_versions v join closed c on c.id = v.document_id) f (file)
    union select g.path from public.inkseal_file_digests g join closed c on c.id = g.document_id) files (path)
  where path <> ''
$$;

create or replace function app.mark_personal_document() returns trigger language plpgsql set search_path = '' as $$
begin
  new.is_personal := new.is_personal or new.category is not distinct from 'People';
  return new;
end $$;

create or replace function app.mark_personal_agreement() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.is_personal := new.is_personal
    or exists (select from public.inkseal_templates where id = new.template_id and workspace_id = new.workspace_id and category = 'People')
    or exists (
      select from public.scrivana_documents
      where id = app.as_id(new.custom_fields #>> '{scrivana,document_id}') and workspace_id = new.workspace_id and is_personal);
  return new;
end $$;

create or replace function app.mark_agreement_of(p_document public.scrivana_documents) returns void
language sql security definer set search_path = '' as $$
  update public.inkseal_documents set is_personal = true where id = p_document.agreement_id and not is_personal
$$;

create or replace function app.follow_mark() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.mark_agreement_of(new);
  return null;
end $$;

create or replace function app.protect_personal(p_table regclass, p_owner text default 'user_id', p_least text default 'viewer') returns void
language plpgsql set search_path = '' as $$
begin
  perform app.lock_table(p_table);
  execute format('create policy own on %s to authenticated
    using (%I = (select auth.uid())) with check (%I = (select auth.uid()))', p_table, p_owner, p_owner);
  if exists (select from pg_attribute where attrelid = p_table and attname = 'workspace_id' and not attisdropped) then
    perform app.keep_to_members(p_table, p_least);
  end if;
end $$;

create or replace function app.keep_to_members(p_table regclass, p_least text) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create policy of_members on %s as restrictive to authenticated
    using (workspace_id is null or workspace_id = any ((select app.my_workspaces(%L))::uuid[]))', p_table, p_least);
end $$;

create or replace function app.write_invitation(
  p_workspace_id uuid, p_email text, p_role text, p_app text default null, p_company_id uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_email text := lower(trim(p_email));
  v_token text;
begin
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
  return app.invitation_letter(p_workspace_id, v_token);
end $$;

create or replace function app.require_inviting(p_workspace_id uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if not p_workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only admins of this workspace can invite people.' using errcode = '42501';
  end if;
end $$;

create or replace function public.invite_to_workspace(
  p_workspace_id uuid, p_email text, p_role text, p_app text default null, p_company_id uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_inviting(p_workspace_id);
  return app.write_invitation(p_workspace_id, p_email, p_role, p_app, p_company_id);
end $$;

select app.offer('public.invite_to_workspace(uuid,text,text,text,uuid)', 'authenticated');

create or replace function app.invite_guest(p_workspace_id uuid, p_email text, p_app text, p_company_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_email constant text := lower(trim(p_email));
begin
  if app.guest_with(p_workspace_id, v_email) is not null then
    perform public.count_letter(v_email, auth.uid());
    return app.invitation_letter(p_workspace_id, null);
  end if;
  return app.write_invitation(p_workspace_id, v_email, coalesce((
    select role from public.workspace_invitations
    where workspace_id = p_workspace_id and email = v_email and accepted_at is null and expires_at > now()), 'guest'), p_app, p_company_id);
end $$;

create or replace function public.remove_from_workspace(p_workspace_id uuid, p_user_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not p_workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only admins of this workspace can remove people.' using errcode = '42501';
  end if;
  if app.leaves_as_guest(p_workspace_id, p_user_id) then
    update public.workspace_members set role = 'guest' where workspace_id = p_workspace_id and user_id = p_user_id;
  else
    delete from public.workspace_members where workspace_id = p_workspace_id and user_id = p_user_id;
    if not found then raise exception 'This person has already left the workspace.' using errcode = 'PT404'; end if;
  end if;
  if p_user_id <> auth.uid() and public.is_super_admin() then
    delete from public.user_roles where user_id = p_user_id and role = 'super_admin';
  end if;
end $$;

select app.offer('public.remove_from_workspace(uuid,uuid)', 'authenticated');

create or replace function app.leaves_as_guest(p_workspace_id uuid, p_user_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.workspace_members m
    join public.crewden_employees e on e.workspace_id = m.workspace_id and e.account_id = m.user_id
    where m.workspace_id = p_workspace_id and m.user_id = p_user_id and m.role <> 'guest' and e.employment_status = any ('{terminated,resigned}'))
$$;

create or replace function public.before_removal(p_workspace_id uuid, p_user_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'stays_guest', app.leaves_as_guest(p_workspace_id, p_user_id),
    'is_super_admin', s.is_one,
    'ends_role', s.is_one and public.is_super_admin(),
    'others', case when s.is_one then array(
      select app.person_label(user_id) from public.user_roles
      where role = 'super_admin' and user_id <> p_user_id order by created_at, user_id limit 3) else '{}' end)
  from (select exists (select from public.user_roles where user_id = p_user_id and role = 'super_admin') as is_one) s
  where p_workspace_id = any (app.my_workspaces('admin'))
    and exists (select from public.workspace_members where workspace_id = p_workspace_id and user_id = p_user_id)
$$;

select app.offer('public.before_removal(uuid,uuid)', 'authenticated');

create or replace function app.end_ways_back() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_email constant text := (select lower(email) from auth.users where id = old.user_id);
begin
  if old.user_id = auth.uid() then return null; end if;
  -- What they sent may be to another address of their own. Guests see single companies only, and stay invited.
  delete from public.workspace_invitations
  where workspace_id = old.workspace_id and accepted_at is null
    and (email = v_email or invited_by = old.user_id and role <> 'guest');
  if tg_op = 'DELETE' then
    delete from public.sharewick_investor_invitations i using public.sharewick_companies c
    where c.id = i.company_id and c.workspace_id = old.workspace_id and i.email = v_email;
  end if;
  return null;
end $$;

create or replace function public.my_guest_apps(p_workspace_id uuid) returns text[]
language sql stable security definer set search_path = '' as $$
  select array_remove(array[
    case when exists (
      select from public.sharewick_companies where workspace_id = p_workspace_id and id = any (app.my_guest_companies() || app.my_former_companies())
    ) then 'sharewick' end,
    case when exists (
      select from app.my_finance_roles() r join public.ledgra_companies c on c.id = r.company_id
      where c.workspace_id = p_workspace_id and r.role is not null
    ) then 'fiscora' end,
    case when exists (
      select from public.crewden_employees where workspace_id = p_workspace_id and id = any ((select app.my_paper_people())::uuid[])
    ) then 'crewden' end
  ], null)
$$;

select app.offer('public.my_guest_apps(uuid)', 'authenticated');

create or replace function app.account_of(p_employee_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select account_id from public.crewden_employees where id = p_employee_id
$$;

create or replace function public.crewden_daily(p_workspace_id uuid, p_since date default null) returns boolean language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.people_day(p_workspace_id);
  v_since constant date := least(p_since, v_today);
  v record;
  v_raised int;
  t public.crewden_transfers;
begin
  for t in select * from public.crewden_transfers where workspace_id = p_workspace_id and applied_at is null and effective_date <= v_today and employee_id is not null
  loop perform app.apply_transfer(t); end loop;
  update public.crewden_employees set salary = app.salary_on(id, v_today) where id in (
    select e.id from public.crewden_employees e
    where workspace_id = p_workspace_id and id in (select employee_id from public.crewden_salaries where workspace_id = p_workspace_id and from_day > v_since - 40)
      and salary is distinct from app.salary_on(e.id, v_today) limit 1000);
  get diagnostics v_raised = row_count;
  if v_raised = 1000 then return true; end if;
  update public.crewden_employees set employment_status = leaves_as
  where workspace_id = p_workspace_id and leaves_as is not null and termination_date < v_today and employment_status <> leaves_as;
  update public.crewden_compliance set status = case when expiry_date < v_today then 'expired' else 'expiring_soon' end
  where workspace_id = p_workspace_id and status = any ('{valid,expiring_soon}') and expiry_date <= v_today + reminder_days
    and status <> case when expiry_date < v_today then 'expired' else 'expiring_soon' end;
  update public.crewden_employee_licenses set status = 'expired' where workspace_id = p_workspace_id and status = 'active' and expiry_date < v_today;

  for v in
    select p.*, e.first_name || ' ' || e.last_name as name, case when p.day < v_today then 'ended' else 'ends' end as verb from app.people_papers(p_workspace_id) p join public.crewden_employees e on e.id = p.employee_id
    where exists (select from unnest('{30,7,1}'::int[]) ahead where p.day - ahead between v_since and v_today) and e.employment_status <> all ('{terminated,resigned}')
  loop
    perform app.tell_person(p_workspace_id, array[app.account_of(v.employee_id)], format('%s %s on %s', v.what, v.verb, to_char(v.day, 'FMDD FMMonth')), 'Yours', v.place);
    perform app.tell_person(p_workspace_id, array_remove(app.hr_of(p_workspace_id), app.account_of(v.employee_id)),
      format('%s of %s %s on %s', v.what, v.name, v.verb, to_char(v.day, 'FMDD FMMonth')), null, v.place);
  end loop;
  for v in
    with told as (delete from app.untold_cases where workspace_id = p_workspace_id returning what, place)
    select what, place, count(*) as number from told group by 1, 2
  loop
    perform app.tell_handlers(p_workspace_id, format('%s without a name', v.what), case when v.number > 1 then format('%s of them', v.number) end, v.place);
  end loop;
  return false;
end $$;

select app.offer('public.crewden_daily(uuid,date)', 'service_role');

create or replace function app.tell_handlers(p_workspace_id uuid, p_title text, p_detail text, p_place text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_handlers constant uuid[] := array(
    select user_id from public.crewden_roles where workspace_id = p_workspace_id and handles_cases and user_id is distinct from auth.uid());
begin
  if v_handlers <> '{}' then
    perform app.tell_person(p_workspace_id, v_handlers, p_title, p_detail, p_place);
  else
    perform app.tell_person(p_workspace_id, array(
      select user_id from public.workspace_members where workspace_id = p_workspace_id and app.role_rank(role) >= 3),
      'A complaint waits, and nobody handles cases here', 'Appoint somebody who may read it', 'team');
  end if;
end $$;

create or replace function app.tell_case() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_new constant jsonb := to_jsonb(new);
  v_name constant text := (select first_name || ' ' || last_name from public.crewden_employees where id = (v_new ->> tg_argv[0])::uuid);
begin
  if (v_new ->> 'is_anonymous')::boolean then
    insert into app.untold_cases (workspace_id, what, place) values (new.workspace_id, tg_argv[1], tg_argv[3]);
  else
    perform app.tell_handlers(new.workspace_id, tg_argv[1] || coalesce(' from ' || v_name, ''), v_new ->> tg_argv[2], tg_argv[3]);
  end if;
  return null;
end $$;

create or replace function app.guard_people() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_old constant jsonb := case when tg_op = 'UPDATE' then to_jsonb(old) else '{}' end;
  v_changed constant text[] := array(
    select key from jsonb_each(to_jsonb(new)) n where n.value is distinct from coalesce(v_old -> n.key, 'null') and key <> 'updated_at');
  v_pays constant boolean := new.workspace_id = any (app.my_pay_workspaces('payroll.edit'));
  v_is_admin constant boolean := new.workspace_id = any (app.my_workspaces('admin'));
begin
  if new.workspace_id <> all (app.my_hr_workspaces()) and not v_changed <@ '{sharewick_shareholder_id,salary}' then
    raise exception 'People are looked after by HR.' using errcode = '42501';
  elsif 'salary' = any (v_changed) and not v_pays then
    raise exception 'Your role doesn''t allow you to change what people earn.' using errcode = '42501';
  elsif tg_op = 'UPDATE' and new.id = any (app.my_judged_people())
    and not v_changed <@ '{phone,avatar_url,date_of_birth,gender,nationality,skills,sharewick_shareholder_id}' then
    raise exception 'This is your own record. Somebody else in HR changes it.' using errcode = '42501';
  -- Payroll and equity look for people by their address, too: under a colleague's, someone would pass for them.
  elsif tg_op = 'UPDATE' and 'email' = any (v_changed) and (app.is_on_payroll(new.id) or old.salary is not null) and not v_pays then
    raise exception 'Payroll knows % by this address. Ask whoever looks after pay to change it.', new.first_name using errcode = '42501';
  elsif 'account_id' = any (v_changed) and not v_is_admin then
    raise exception 'Only an admin can say whose account this is.' using errcode = '42501';
  -- Vesting ends with the last day of whoever holds the shares.
  elsif 'sharewick_shareholder_id' = any (v_changed) and exists (
    select from public.sharewick_shareholders h join public.sharewick_companies c on c.id = h.company_id
    where h.id = new.sharewick_shareholder_id and c.workspace_id <> new.workspace_id
      or h.id in (new.sharewick_shareholder_id, (v_old ->> 'sharewick_shareholder_id')::uuid) and c.workspace_id = new.workspace_id
        and c.id <> all (app.my_companies('people', true))) then
    raise exception 'Whoever looks after equity ties people to their shares.' using errcode = '42501';
  elsif 'leaves_as' = any (v_changed) then
    raise exception 'Use "Last day" for whoever leaves.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function public.crewden_return(p_employee_id uuid, p_first_day date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare e constant public.crewden_employees := app.require_hr(p_employee_id);
begin
  if p_first_day is null then
    update public.crewden_employees set termination_date = null, leaves_as = null,
      employment_status = case when employment_status = any ('{terminated,resigned}') then 'active' else employment_status end where id = e.id;
    return;
  elsif e.employment_status <> all ('{terminated,resigned}') then
    raise exception '% still works here.', e.first_name using errcode = 'PT409';
  elsif p_first_day <= e.termination_date then
    raise exception 'Say on which day they return: after their last one.' using errcode = '23514';
  end if;
  insert into public.crewden_employments (workspace_id, employee_id, first_day, last_day, left_as)
  values (e.workspace_id, e.id, e.hire_date, coalesce(e.termination_date, p_first_day - 1), e.employment_status);
  update public.crewden_employees set employment_status = 'active', leaves_as = null, termination_date = null, hire_date = p_first_day where id = e.id;
end $$;

select app.offer('public.crewden_return(uuid,date)', 'authenticated');

create or replace function app.last_day_here(p_employee_id uuid, p_day date) returns date language sql stable security definer set search_path = '' as $$
  select last_day from (
    select last_day from public.crewden_employments where employee_id = p_employee_id
    union all
    select case when leaves_as is not null or employment_status = any ('{terminated,resigned}') then termination_date end
    from public.crewden_employees where id = p_employee_id) t
  order by coalesce(last_day < p_day, false), abs(coalesce(last_day, '2999-12-31') - p_day) limit 1
$$;

create or replace function app.keep_times_apart() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.crewden_employments where employee_id = new.id and last_day >= new.hire_date) then
    raise exception '% worked here until a later day than that.', new.first_name using errcode = '23514';
  end if;
  return new;
end $$;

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

create or replace function app.member_with(p_workspace_id uuid, p_email text) returns uuid
language sql stable security definer set search_path = '' as $$
  select m.user_id from public.workspace_members m join auth.users u on u.id = m.user_id
  where m.workspace_id = p_workspace_id and m.role <> 'guest' and lower(u.email) = lower(trim(p_email)) and (
    u.id = auth.uid() or u.email_confirmed_at > u.created_at + interval '1 second' or exists (
      select from public.workspace_invitations i
      where i.workspace_id = p_workspace_id and i.email = lower(u.email) and i.accepted_at is not null))
$$;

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

create or replace function app.my_hiring_workspaces() returns uuid[] language sql stable security definer set search_path = '' as $$
  select app.my_workspaces('admin') || coalesce(array_agg(workspace_id), '{}') from public.crewden_roles
  where user_id = auth.uid() and sees_pay and workspace_id = any ((select app.my_workspaces())::uuid[])
$$;

create or replace function app.my_people() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.crewden_employees
  where account_id = auth.uid() and workspace_id = any ((select app.my_workplaces())::uuid[])
$$;

create or replace function public.dealwright_daily(p_workspace_id uuid, p_since date default null) returns uuid[]
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return '{}'; end if;
  perform app.dealwright_remind(p_workspace_id, coalesce(p_since, app.dealwright_day(p_workspace_id) - 1));
  perform app.dealwright_snapshot_of(id) from public.dealwright_pipelines where workspace_id = p_workspace_id;
  delete from public.dealwright_deals where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '30 days' else interval '90 days' end;
  delete from public.dealwright_contacts where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '30 days' else interval '90 days' end;
  delete from public.dealwright_activities where workspace_id = p_workspace_id and deleted_at is not null and updated_at < now() - interval '30 days';
  delete from public.dealwright_api_logs where workspace_id = p_workspace_id and created_at < now() - interval '90 days';
  delete from public.dealwright_notifications where workspace_id = p_workspace_id and created_at < now() - interval '90 days';
  return array(
    select p.user_id from public.dealwright_notification_prefs p
    join public.workspace_members m using (user_id, workspace_id)
    where p.workspace_id = p_workspace_id and m.role <> 'guest' and p.email_digest
      and (p.digest_frequency = 'daily' or extract(isodow from app.dealwright_day(p_workspace_id)) = 1));
end $$;

select app.offer('public.dealwright_daily(uuid,date)', 'service_role');

create or replace function app.hr_people(p_people uuid[], p_sees_pay boolean, p_today date) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object(
    'id', h.id, 'first_name', h.first_name, 'last_name', h.last_name, 'email', h.email, 'job_title', h.job_title,
    'department', d.name, 'employment_type', h.employment_type, 'employment_status',
    case when p_sees_pay or h.employment_status = any ('{terminated,resigned}') then h.employment_status else 'active' end,
    'earlier', (select coalesce(jsonb_agg(jsonb_build_object('first_day', first_day, 'last_day', last_day) order by last_day), '[]')
      from public.crewden_employments where employee_id = h.id),
    'hire_date', h.hire_date, 'termination_date', case when p_sees_pay or h.termination_date < p_today then h.termination_date end, 'salary', case when p_sees_pay then h.salary end,
    'notes', case when p_sees_pay then h.notes end, 'created_at', h.created_at, 'updated_at', h.updated_at
  ) || coalesce(f.facts, '{}') order by h.id), '[]')
  from public.crewden_employees h
  left join public.crewden_departments d on d.id = h.department_id and d.workspace_id = h.workspace_id
  left join app.pay_facts(p_people) f on f.employee_id = h.id and p_sees_pay
  where h.id = any (p_people)
$$;

create or replace function app.follow_finance_member() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op <> 'INSERT' then
    delete from public.ledgra_members f using public.ledgra_companies c
    where c.id = f.company_id and c.workspace_id = old.workspace_id and f.user_id = old.user_id;
  else
    update public.ledgra_members f set user_id = new.user_id
    from public.ledgra_companies c, auth.users u
    where c.id = f.company_id and c.workspace_id = new.workspace_id and f.user_id is null
      and u.id = new.user_id and f.email = lower(u.email);
  end if;
  return null;
end $$;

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

create or replace function app.write_envelope(p_document jsonb, p_signers jsonb, p_event jsonb default '{}')
returns jsonb language plpgsql set search_path = '' as $$
declare
  v_document public.inkseal_documents := jsonb_populate_record(null::public.inkseal_documents, p_document);
  v_signer jsonb;
  v_position bigint;
  v_added public.inkseal_signers;
  v_signers jsonb := '[]';
begin
  if jsonb_array_length(p_signers) = 0 then
    raise exception 'Add at least one signer' using errcode = '22023';
  end if;
  if coalesce(v_document.status, 'draft') not in ('draft', 'sent', 'pending') then
    raise exception 'An agreement begins as a draft.' using errcode = '42501';
  end if;
  insert into public.inkseal_documents (
    workspace_id, title, description, status, document_type, priority, file_url, file_name, file_size,
    page_count, template_id, folder_id, bulk_job_id, expires_at, scheduled_send_at, message, signing_order,
    tags, custom_fields, is_personal)
  values (
    v_document.workspace_id, v_document.title, v_document.description, coalesce(v_document.status, 'draft'),
    coalesce(v_document.document_type, 'contract'), coalesce(v_document.priority, 'medium'),
    v_document.file_url, v_document.file_name, v_document.file_size, v_document.page_count,
    v_document.template_id, v_document.folder_id, v_document.bulk_job_id, v_document.expires_at,
    v_document.scheduled_send_at, v_document.message, coalesce(v_document.signing_order, 'parallel'),
    coalesce(v_document.tags, '{}'), v_document.custom_fields, coalesce(v_document.is_personal, false))
  returning * into v_document;

  for v_signer, v_position in select value, ordinality - 1 from jsonb_array_elements(p_signers) with ordinality loop
    insert into public.inkseal_signers (document_id, name, email, role, auth_method, order_position)
    values (v_document.id, trim(v_signer ->> 'name'), lower(trim(coalesce(v_signer ->> 'email', ''))),
      coalesce(v_signer ->> 'role', 'signer'), coalesce(v_signer ->> 'auth_method', 'email'),
      coalesce((v_signer ->> 'order_position')::integer, v_position))
    returning * into v_added;
    insert into public.inkseal_fields (document_id, signer_id, field_type, page_number, x, y, width, height,
      required, label, placeholder, default_value, is_open, options, font_size, font_family)
    select v_document.id, v_added.id, f.field_type, coalesce(f.page_number, 1), coalesce(f.x, 100),
      coalesce(f.y, 100), coalesce(f.width, 200), coalesce(f.height, 40), coalesce(f.required, true), f.label,
      f.placeholder, f.default_value, coalesce(f.is_open, false), coalesce(f.options, '{}'), coalesce(f.font_size, 12), f.font_family
    from jsonb_to_recordset(app.list(v_signer -> 'fields')) as f (
      field_type text, page_number integer, x numeric, y numeric, width numeric, height numeric, required boolean,
      label text, placeholder text, default_value text, is_open boolean, options text[], font_size numeric, font_family text);
    v_signers := v_signers || jsonb_build_object(
      'id', v_added.id, 'email', v_added.email, 'signing_token', v_added.signing_token);
  end loop;

  insert into public.inkseal_audit_trail (document_id, action, metadata)
  values (v_document.id, case v_document.status when 'draft' then 'created' else 'sent' end, p_event);
  return jsonb_build_object('id', v_document.id, 'signers', v_signers);
end $$;

select app.offer('app.write_envelope(jsonb,jsonb,jsonb)', 'service_role');

create or replace function public.inkseal_retention_preview(p_policy_id uuid)
returns table (id uuid, title text, status text, ended_at timestamptz, is_held boolean)
language sql stable security definer set search_path = '' as $$
  select r.* from public.inkseal_retention_policies p, lateral app.retention_reach(p) r
  where p.id = p_policy_id and p.workspace_id = any (app.my_agreement_workspaces()) and r.id <> all (app.my_closed_agreements())
$$;

select app.offer('public.inkseal_retention_preview(uuid)', 'authenticated');

create or replace function public.inkseal_audit_events(
  p_workspace_id uuid, p_text text default '', p_actions text[] default '{}', p_action text default null, p_most integer default 500
) returns table (
  id uuid, document_id uuid, document_title text, action text, actor text, recipient text, ip_address text, created_at timestamptz
) language sql stable security definer set search_path = '' as $$
  select * from (
    select e.id, e.document_id, d.title, e.action,
      app.audit_actor(e.action, e.metadata, d.created_by, coalesce(g.name, e.metadata ->> 'signer_name'),
        coalesce(g.email, e.metadata ->> 'email')) as actor,
      case when e.action in ('delivered', 'reminder_sent') then coalesce(g.name, e.metadata ->> 'email') end as recipient,
      e.ip_address, e.created_at
    from public.inkseal_audit_trail e
    join public.inkseal_documents d on d.id = e.document_id
    left join public.inkseal_signers g on g.id = e.signer_id
    where d.workspace_id = p_workspace_id and p_workspace_id = any (app.my_agreement_workspaces())
      and (p_action is null or e.action = p_action) and d.id <> all (app.my_closed_agreements())
  ) found
  where p_text = '' or action = any (p_actions)
    or strpos(lower(concat_ws(' | ', title, actor, recipient, ip_address)), lower(p_text)) > 0
  order by created_at desc, id limit least(p_most, 5000)
$$;

select app.offer('public.inkseal_audit_events(uuid,text,text[],text,integer)', 'authenticated');

create or replace function public.inkseal_draft_from_template(p_run_id uuid, p_template_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.inkseal_workflow_runs;
  v_source public.inkseal_documents;
  v_template public.inkseal_templates;
  v_signers jsonb;
  v_id uuid;
begin
  select * into v_run from public.inkseal_workflow_runs where id = p_run_id;
  select * into v_source from public.inkseal_documents where id = v_run.document_id;
  select * into v_template from public.inkseal_templates where id = p_template_id and workspace_id = v_run.workspace_id;
  if v_template.id is null or v_source.id is null then
    raise exception 'The template no longer exists.' using errcode = 'PT404';
  end if;
  select jsonb_agg(jsonb_build_object('name', s.name, 'email', s.email, 'role', s.role, 'auth_method', 'email',
    'order_position', s.order_position, 'fields', (
      select coalesce(jsonb_agg(f || jsonb_build_object('field_type', coalesce(f ->> 'field_type', f ->> 'type'),
        'x', coalesce(f -> 'x', f -> 'position_x'), 'y', coalesce(f -> 'y', f -> 'position_y'))), '[]')
      from jsonb_array_elements(v_template.fields_config) f
      where coalesce((f ->> 'signer_index')::integer, 0) = s.n)) order by s.n)
  into v_signers
  from (select *, row_number() over (order by order_position, created_at) - 1 as n
    from public.inkseal_signers where document_id = v_source.id) s;
  v_id := app.write_envelope(jsonb_build_object(
    'workspace_id', v_run.workspace_id, 'title', v_template.name || ' — ' || v_source.title, 'template_id', v_template.id,
    'file_url', v_template.file_url, 'file_name', v_template.file_name, 'file_size', v_template.file_size,
    'page_count', v_template.page_count, 'signing_order', v_source.signing_order, 'is_personal', v_source.is_personal),
    coalesce(v_signers, '[]'), jsonb_build_object('workflow_run', v_run.id)) ->> 'id';
  update public.inkseal_documents set owner_id = v_run.answered_by, created_by = v_run.answered_by where id = v_id;
  insert into public.inkseal_workflow_agreements (document_id, workflow_id)
  select v_id, v_run.workflow_id union
  select v_id, workflow_id from public.inkseal_workflow_agreements where document_id = v_source.id;
  return v_template.name || ' — ' || v_source.title;
end $$;

select app.offer('public.inkseal_draft_from_template(uuid,uuid)', 'service_role');

create or replace function app.may_use_note_files(p_paths text[], p_write boolean default false) returns boolean
language sql stable security definer set search_path = '' as $$
  with files as (
    select path, case when path like '%/jotwell/tables/%' then app.as_id(split_part(path, '/', 4)) end as database_id
    from unnest(p_paths) path
  ), held as (
    select f.path, app.reads_page(h.page_id) as is_open, true as is_kept
    from files f join app.page_files h using (path)
    union all
    -- A document that was sent is for those who may see agreements, and so are its pictures.
    select f.path, d.workspace_id = any (case when d.was_sent then app.my_agreement_workspaces() else app.my_workspaces() end)
      and not (d.is_personal and d.id = any (app.my_closed_documents())), true
    from files f join app.document_files h using (path) join public.scrivana_documents d on d.id = h.document_id
    union all
    select f.path, app.reads_page(d.page_id), false from files f join public.databases d on d.id = f.database_id
  )
  select not exists (
    select from held group by path having not coalesce(bool_or(is_open), false) or p_write and bool_or(is_kept))
$$;

create or replace function app.take_scrivana_document(p_document_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.scrivana_documents
  where id = p_document_id
    and workspace_id = any (case when was_sent then app.my_agreement_workspaces() else app.my_workspaces('editor') end)
    and not (is_personal and id = any (app.my_closed_documents()))
  for no key update;
  if not found then
    raise exception 'You can''t change this document, or it no longer exists.' using errcode = '42501';
  end if;
end $$;

create or replace function public.copy_scrivana_document(p_document_id uuid) returns uuid
language plpgsql set search_path = '' as $$
declare
  v_copy uuid;
  v_content text;
  v_recipients jsonb;
  v_recipient jsonb;
begin
  select content::text into v_content from public.scrivana_documents where id = p_document_id;
  insert into public.scrivana_documents
    (workspace_id, folder_id, title, category, is_personal, word_count, variables, page_size, margin_size, watermark)
  select workspace_id, folder_id, coalesce(nullif(title, ''), 'Untitled Document') || ' (Copy)', category, is_personal, word_count,
    variables, page_size, margin_size, watermark
  from public.scrivana_documents where id = p_document_id returning id into v_copy;
  if v_copy is null then
    raise exception 'This document no longer exists.' using errcode = '42501';
  end if;
  perform app.close_copy(v_copy, p_document_id);
  select jsonb_agg(to_jsonb(r) || jsonb_build_object('id', gen_random_uuid(), 'copied_id', id) order by created_at, id)
  into v_recipients from public.scrivana_recipients r where document_id = p_document_id;
  if v_recipients is not null then perform public.add_scrivana_recipients(v_copy, v_recipients); end if;
  for v_recipient in select jsonb_array_elements(v_recipients) loop
    v_content := replace(v_content, v_recipient ->> 'copied_id', v_recipient ->> 'id');
  end loop;
  update public.scrivana_documents set content = v_content::jsonb where id = v_copy;
  return v_copy;
end $$;

select app.offer('public.copy_scrivana_document(uuid)', 'authenticated');

create or replace function public.link_scrivana_agreement(p_document_id uuid, p_agreement_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (
    select from public.scrivana_documents d join public.inkseal_documents a using (workspace_id)
    where d.id = p_document_id and a.id = p_agreement_id and d.workspace_id = any (app.my_agreement_workspaces())
      -- Signatures under something else are none under this document.
      and app.is_own_agreement(a) and not exists (
        select from public.inkseal_signers where document_id = a.id and status in ('signed', 'completed'))
  ) then
    raise exception 'You can''t send this document, or it no longer exists.' using errcode = '42501';
  end if;
  update public.scrivana_documents set agreement_id = p_agreement_id, was_sent = true where id = p_document_id;
  perform app.mark_agreement_of(d) from public.scrivana_documents d where id = p_document_id and is_personal;
  -- From now on the document is its sender's: a colleague's link would go on showing it to whom they like.
  delete from public.scrivana_share_links where document_id = p_document_id and created_by is distinct from auth.uid();
  -- What was signed in an earlier agreement stays on record.
  delete from public.scrivana_signatures s where s.document_id = p_document_id and (s.status = 'pending'
    or s.agreement_signer_id in (select id from public.inkseal_signers where document_id = p_agreement_id));
  insert into public.scrivana_signatures (document_id, signer_id, signer_email, signer_name, position, status, agreement_signer_id)
  select p_document_id, auth.uid(), email, name, order_position, status, id
  from public.inkseal_signers where document_id = p_agreement_id and role <> 'cc';
end $$;

select app.offer('public.link_scrivana_agreement(uuid,uuid)', 'authenticated');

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
set check_function_bodies = on;
-- End of the functions.

-- ---------------------------------------------------------------- who somebody is, and when they work here

create trigger tie_colleague before insert or update of email on public.crewden_employees for each row
  when (new.account_id is null and trim(new.email) <> '' and new.employment_status <> all ('{terminated,resigned}'))
  execute function app.tie_colleague();

select app.lock_table('public.crewden_employments');
revoke insert, update, delete on public.crewden_employments from authenticated;
create policy read on public.crewden_employments for select to authenticated
  using (workspace_id = any ((select app.my_staff_workspaces())::uuid[]));
create trigger keep_times_apart before update of hire_date on public.crewden_employees for each row
  when (new.hire_date is distinct from old.hire_date) execute function app.keep_times_apart();
drop trigger tell_equity on public.crewden_employees;
create trigger tell_equity after insert or update of employment_status, termination_date, leaves_as, hire_date on public.crewden_employees
  for each row execute function app.tell_equity_of_people();

-- ---------------------------------------------------------------- who has left is gone

-- Whoever becomes a guest loses what ends for those who are taken out.
create trigger see_off_guest after update of role on public.workspace_members for each row
  when (new.role = 'guest' and old.role <> 'guest') execute function app.see_off_member();
create trigger end_ways_back_of_guest after update of role on public.workspace_members for each row
  when (new.role = 'guest' and old.role <> 'guest') execute function app.end_ways_back();
create trigger end_books_of_guest after update of role on public.workspace_members for each row
  when (new.role = 'guest' and old.role <> 'guest') execute function app.follow_finance_member();
create trigger end_keys_of_guest after update of role on public.workspace_members for each row
  when (new.role = 'guest' and old.role = any ('{viewer,editor}')) execute function app.end_keys_of();

alter policy read_as_guest on public.sharewick_companies
  using (id = any ((select app.my_guest_companies() || app.my_former_companies())::uuid[]));

select app.keep_to_members(name, least) from (values
  ('public.heraldo_notifications'::regclass, 'viewer'), ('public.inkseal_notifications', 'viewer'),
  ('public.dealwright_notification_prefs', 'viewer'), ('public.crewden_notifications', 'guest')) t (name, least);

-- ---------------------------------------------------------------- papers that tell of pay

update public.inkseal_documents a set is_personal = true
where exists (select from public.scrivana_documents d where d.is_personal and d.workspace_id = a.workspace_id
    and (d.agreement_id = a.id or d.id = app.as_id(a.custom_fields #>> '{scrivana,document_id}')))
  or exists (select from public.inkseal_templates t where t.id = a.template_id and t.category = 'People');
create trigger mark_personal before insert or update of category on public.scrivana_documents
  for each row execute function app.mark_personal_document();
create trigger mark_personal before insert on public.inkseal_documents
  for each row execute function app.mark_personal_agreement();
create trigger follow_mark after update of is_personal on public.scrivana_documents
  for each row when (new.is_personal and not old.is_personal and new.agreement_id is not null) execute function app.follow_mark();

grant insert (is_personal), update (is_personal) on public.scrivana_documents to authenticated;
create policy personal on public.scrivana_documents as restrictive to authenticated
  using (not is_personal or id <> all ((select app.my_closed_documents())::uuid[]));
create policy personal on public.inkseal_documents as restrictive to authenticated
  using (not is_personal or id <> all ((select app.my_closed_agreements())::uuid[]));
do $$
declare v_table regclass;
begin
  foreach v_table in array '{public.inkseal_bulk_recipients,public.inkseal_in_person_sessions,public.inkseal_notarization_sessions,public.inkseal_retention_events,public.inkseal_workflow_runs}'::regclass[] loop
    execute format('create policy personal on %s as restrictive to authenticated
      using (document_id is null or document_id <> all ((select app.my_closed_agreements())::uuid[]))', v_table);
  end loop;
end $$;
create policy personal on public.inkseal_workflow_step_results as restrictive to authenticated
  using (run_id in (select id from public.inkseal_workflow_runs));
create policy "personal agreements are closed" on storage.objects as restrictive to authenticated
  using (bucket_id <> 'inkseal-documents' or name <> all ((select app.my_closed_agreement_files())::text[]));

-- ---------------------------------------------------------------- complaints reach somebody

do $$
declare v record;
begin
  for v in select * from (values
    ('grievances', 'employee_id', 'Grievance', 'title', 'grievances/grievances'),
    ('grievance_appeals', 'employee_id', 'Appeal', 'original_grievance_summary', 'grievances/appeals'),
    ('grievance_mediations', 'employee_id', 'Mediation', 'title', 'grievances/mediations'),
    ('incidents', 'reported_by', 'Incident', 'title', 'incidents/incidents'),
    ('incident_reports', 'employee_id', 'Incident report', 'title', 'incidents/incidentReports'),
    ('workplace_incidents', 'employee_id', 'Workplace incident', 'incident_title', 'incidents/workplaceIncidents'),
    ('ergonomics', 'employee_id', 'Question of ergonomics', 'primary_concern', 'health/ergonomics'),
    ('noise_complaints', 'employee_id', 'Complaint about noise', 'complaint_title', 'complaints/noiseComplaints'),
    ('temperature_complaints', 'employee_id', 'Complaint about heat or cold', 'complaint_title', 'complaints/temperatureComplaints'),
    ('lighting_complaints', 'employee_id', 'Complaint about light', 'complaint_title', 'complaints/lightingComplaints'),
    ('air_quality_complaints', 'employee_id', 'Complaint about the air', 'complaint_title', 'complaints/airComplaints')) t (name, person, what, title, place)
  loop
    execute format('create trigger tell_case after insert on public.crewden_%s for each row execute function app.tell_case(%L, %L, %L, %L)',
      v.name, v.person, v.what, v.title, v.place);
  end loop;
end $$;
create trigger tell_case after insert on public.crewden_wellness for each row
  when (new.needs_followup) execute function app.tell_case('employee_id', 'Check-in that needs a follow-up', 'category', 'health/wellness');

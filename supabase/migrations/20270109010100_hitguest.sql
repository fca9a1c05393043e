-- Whose record an invitation to HR is for. Another one that follows, to the books or a higher role, leaves it in place.
alter table public.workspace_invitations add column employee_id uuid,
  add foreign key (employee_id, workspace_id) references public.crewden_employees (id, workspace_id) on delete set null (employee_id);
create index on public.workspace_invitations (employee_id) where employee_id is not null;
update public.workspace_invitations i set employee_id = e.id from public.crewden_employees e
where i.app = 'crewden' and i.role = 'guest' and i.accepted_at is null and e.workspace_id = i.workspace_id and lower(trim(e.email)) = i.email;

-- A record lets go of the account of whoever is removed. Invited anew for something else, they would have found HR open.
update public.crewden_employees e set account_id = null
where account_id is not null and not exists (
  select from public.workspace_members where workspace_id = e.workspace_id and user_id = e.account_id);
alter table public.crewden_employees add foreign key (workspace_id, account_id)
  references public.workspace_members (workspace_id, user_id) on delete set null (account_id);

-- With a new address, somebody in HR would be a stranger to their own record, and decide on their own loan.
create table app.former_addresses (
  user_id uuid references auth.users on delete cascade,
  email text,
  primary key (user_id, email)
);

-- The papers that stay readable for guests who have left.
alter table app.people_kinds add column is_paper boolean not null default false;
update app.people_kinds set is_paper = true
where name = any ('{crewden_letters,crewden_contracts,crewden_certifications,crewden_employee_licenses,crewden_visas}');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.keep_list(p_table regclass, p_scope text) returns void
language plpgsql set search_path = '' as $$
declare
  v_list constant name := (select relname from pg_class where oid = p_table);
  v_parent constant regclass := (
    select c.confrelid from pg_constraint c join pg_attribute a on a.attrelid = c.conrelid and c.conkey = array[a.attnum]
    where c.conrelid = p_table and c.contype = 'f' and a.attname = p_scope);
begin
  insert into app.kept_lists (list, scope, parent)
  values (v_list, p_scope, (select relname from pg_class where oid = v_parent));
  execute format('create policy %1$I on public.kept_changes for select to authenticated using (list = %1$L and %2$s)', v_list,
    -- Guests read a workspace's name, and not what is in it.
    case when v_parent = 'public.workspaces'::regclass then 'scope_id = any ((select app.my_workspaces())::uuid[])'
      else format('exists (select from %s where id = scope_id)', v_parent) end);
  execute format('create trigger keep_added after insert on %s referencing new table as changed_rows
    for each statement execute function app.note_kept_change(%L)', p_table, p_scope);
  execute format('create trigger keep_changed after update on %s referencing old table as former_rows new table as changed_rows
    for each statement execute function app.note_kept_change(%L)', p_table, p_scope);
  execute format('create trigger keep_removed after delete on %s referencing old table as changed_rows
    for each statement execute function app.note_kept_change(%L)', p_table, p_scope);
end $$;

create or replace function public.read_kept_changes(p_list text, p_scope uuid, p_since text default null, p_writer text default '')
returns jsonb language plpgsql stable set search_path = '' as $$
declare
  v_list constant app.kept_lists := app.kept_list(p_list);
  v_is_open boolean;
begin
  execute format('select exists (select from public.%I where id = $1)', v_list.parent) into v_is_open using p_scope;
  v_is_open := v_is_open and (v_list.parent <> 'workspaces' or p_scope = any (app.my_workspaces()));
  if not v_is_open then
    raise exception 'This isn''t shared with you any more, or it no longer exists.' using errcode = '42501';
  end if;
  return app.changed_since(p_list, p_scope, p_since, p_writer);
end $$;

select app.offer('public.read_kept_changes(text,uuid,text,text)', 'authenticated');

create or replace function app.people_named(p_workspace_id uuid, p_text text) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(m.user_id), '{}')
  from public.workspace_members m join public.profiles f on f.user_id = m.user_id
  where m.workspace_id = p_workspace_id and m.role <> 'guest' and trim(f.display_name) <> ''
    and lower(p_text) ~ ('@' || regexp_replace(lower(f.display_name), '(\W)', '\\\1', 'g') || '(?![[:lower:]])')
$$;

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
  return app.invitation_letter(p_workspace_id, v_token);
end $$;

select app.offer('public.invite_to_workspace(uuid,text,text,text,uuid)', 'authenticated');

create or replace function app.invitation_letter(p_workspace_id uuid, p_token text) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'token', p_token,
    'workspace', (select name from public.workspaces where id = p_workspace_id),
    'inviter', (select coalesce(display_name, email) from public.profiles where user_id = auth.uid()))
$$;

create or replace function app.invite_guest(p_workspace_id uuid, p_email text, p_app text, p_company_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_email constant text := lower(trim(p_email));
begin
  if p_workspace_id = any (app.my_workspaces('admin')) and app.guest_with(p_workspace_id, v_email) is not null then
    perform public.count_letter(v_email, auth.uid());
    return app.invitation_letter(p_workspace_id, null);
  end if;
  return public.invite_to_workspace(p_workspace_id, v_email, coalesce((
    select role from public.workspace_invitations
    where workspace_id = p_workspace_id and email = v_email and accepted_at is null and expires_at > now()), 'guest'), p_app, p_company_id);
end $$;

create or replace function app.guest_with(p_workspace_id uuid, p_email text) returns uuid
language sql stable security definer set search_path = '' as $$
  select m.user_id from public.workspace_members m join auth.users u on u.id = m.user_id
  where m.workspace_id = p_workspace_id and m.role = 'guest' and lower(u.email) = p_email
$$;

create or replace function public.remove_from_workspace(p_workspace_id uuid, p_user_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not p_workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only admins of this workspace can remove people.' using errcode = '42501';
  end if;
  delete from public.workspace_members where workspace_id = p_workspace_id and user_id = p_user_id;
  if not found then raise exception 'This person has already left the workspace.' using errcode = 'PT404'; end if;
end $$;

select app.offer('public.remove_from_workspace(uuid,uuid)', 'authenticated');

create or replace function app.end_ways_back() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_email constant text := (select lower(email) from auth.users where id = old.user_id);
begin
  if old.user_id = auth.uid() then return null; end if;
  -- What they sent may be to another address of their own. Guests see single companies only, and stay invited.
  delete from public.workspace_invitations
  where workspace_id = old.workspace_id and accepted_at is null
    and (email = v_email or invited_by = old.user_id and role <> 'guest');
  delete from public.sharewick_investor_invitations i using public.sharewick_companies c
  where c.id = i.company_id and c.workspace_id = old.workspace_id and i.email = v_email;
  return null;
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
    ) then 'fiscora' end,
    case when exists (
      select from public.crewden_employees where workspace_id = p_workspace_id and id = any ((select app.my_paper_people())::uuid[])
    ) then 'crewden' end
  ], null)
$$;

select app.offer('public.my_guest_apps(uuid)', 'authenticated');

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
  -- Accounts belong to addresses: under a colleague's, someone would pass for them.
  elsif tg_op = 'UPDATE' and 'email' = any (v_changed) and (app.is_on_payroll(new.id) or old.salary is not null) and not v_pays then
    raise exception 'Payroll knows % by this address. Ask whoever looks after pay to change it.', new.first_name using errcode = '42501';
  elsif tg_op = 'UPDATE' and 'email' = any (v_changed) and old.account_id is null and app.account_of(new.id) is not null and not v_is_admin then
    raise exception '% signs in with this address. Ask an admin to change it.', new.first_name using errcode = '42501';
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

create or replace function public.crewden_directory(p_workspace_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_is_hr constant boolean := p_workspace_id = any (app.my_hr_workspaces());
  v_is_here constant boolean := p_workspace_id = any (app.my_workplaces());
begin
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', id, 'first_name', first_name, 'last_name', last_name, 'email', email, 'phone', phone,
      'job_title', job_title, 'department_id', department_id, 'manager_id', manager_id, 'avatar_url', avatar_url, 'employment_type', employment_type)
      || case when v_is_hr then jsonb_build_object('employment_status', employment_status, 'hire_date', hire_date,
        'termination_date', termination_date, 'leaves_as', leaves_as) else '{}' end order by first_name, last_name, id), '[]')
    from public.crewden_employees where workspace_id = p_workspace_id
      and case when v_is_here then v_is_hr or employment_status <> all ('{terminated,resigned}') else id = any ((select app.my_paper_people())::uuid[]) end);
end $$;

select app.offer('public.crewden_directory(uuid)', 'authenticated');

create or replace function public.crewden_invite(p_workspace_id uuid, p_email text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_letter constant jsonb := app.invite_guest(p_workspace_id, v_email, 'crewden');
  v_person public.crewden_employees;
begin
  select * into v_person from public.crewden_employees
  where workspace_id = p_workspace_id and lower(trim(email)) = v_email and employment_status <> all ('{terminated,resigned}');
  if v_person.id is null then
    raise exception 'Nobody who works here has the address %. Enter it in their record first.', v_email using errcode = 'PT422';
  elsif v_person.account_id is not null then
    raise exception 'The record of % belongs to an account already.', v_person.first_name using errcode = '23505';
  elsif v_letter ->> 'token' is not null then
    update public.workspace_invitations set employee_id = v_person.id where token = v_letter ->> 'token';
  elsif not app.tie_person(v_person.id, v_email, app.guest_with(p_workspace_id, v_email)) then
    raise exception 'The account of % belongs to another record already.', v_email using errcode = '23505';
  end if;
  return v_letter;
end $$;

select app.offer('public.crewden_invite(uuid,text)', 'authenticated');

create or replace function app.tie_person(p_employee_id uuid, p_email text, p_user_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  update public.crewden_employees e set account_id = p_user_id
  where id = p_employee_id and lower(trim(email)) = p_email and account_id is null
    and not exists (select from public.crewden_employees o where o.workspace_id = e.workspace_id and o.account_id = p_user_id);
  return found;
end $$;

create or replace function app.tie_account() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.email = app.my_email() then perform app.tie_person(new.employee_id, new.email, auth.uid()); end if;
  return null;
end $$;

create or replace function app.rule_people(p_table regclass, p_is_unnamed boolean) returns void language plpgsql set search_path = '' as $$
declare
  k constant app.people_kinds := (select k from app.people_kinds k join pg_class on relname = k.name where oid = p_table);
  v_here constant text := 'workspace_id = any ((select app.my_workplaces())::uuid[])';
  v_hr constant text := format('workspace_id = any ((select %s)::uuid[])', case
    when k.owner_right = any ('{cases,private}') then 'app.my_case_workspaces()' when k.owner_right = 'pay' then 'app.my_pay_workspaces(''payroll.edit'')'
    else 'app.my_hr_workspaces()' end);
  v_first constant text := k.people[1];
  -- Without a person in it, a record is about nobody.
  v_mine constant text := coalesce((
    select string_agg(format('%I = any ((select %s)::uuid[])', c, case when k.is_paper then 'app.my_paper_people()' else 'app.my_people()' end), ' or ')
    from unnest(k.people) c), 'false');
  v_own constant text := case when v_first is null then 'false' else format('%I = any ((select app.my_people())::uuid[])', v_first) end;
  -- What is for everybody judges nobody.
  v_decides constant text := v_hr || case when v_first is null or k.owner_right = any ('{shared,notices}') then ''
    else format(' and coalesce(%I <> all ((select app.my_judged_people())::uuid[]), true)', v_first) end;
  v_read text;
  v_add text;
  v_change text;
begin
  v_read := case k.owner_right
    when 'shared' then v_here when 'booked' then v_here
    when 'notices' then format('%s and status = ''published'' or %s', v_here, v_hr)
    when 'hr' then v_decides
    when 'cases' then format('%s or created_by = (select auth.uid()) and %s', v_decides, v_here)
    when 'pay' then format('workspace_id = any ((select app.my_pay_workspaces(''payroll.view''))::uuid[]) or %s', v_mine)
    else format('%s or (%s) and %s', v_decides, v_mine, k.seen) end;
  v_add := case
    when k.owner_right = any ('{booked,own,private,asked,cases}') then format('%s or %s', v_decides, v_own)
    when k.owner_right = 'given' then format('%s or %I = any ((select app.my_people())::uuid[])', v_decides, k.people[2])
    else v_decides end;
  if p_is_unnamed then
    v_read := format('%s or is_anonymous and %s and app.wrote_unnamed(id)', v_read, v_here);
    v_add := v_add || ' or is_anonymous and app.wrote_unnamed(id)';
  end if;
  v_change := case
    when k.owner_right = any ('{booked,own,private}') then format('%s or %s', v_decides, v_own)
    when k.owner_right = 'asked' then format('%s or %s and status = %s', v_decides, v_own, (
      select column_default from information_schema.columns where table_schema = 'public' and table_name = k.name and column_name = 'status'))
    else v_decides end;
  execute format('drop policy if exists read on %s', p_table);
  execute format('drop policy if exists add on %s', p_table);
  execute format('drop policy if exists change on %s', p_table);
  execute format('drop policy if exists remove on %s', p_table);
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, v_read);
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, v_add);
  execute format('create policy change on %s for update to authenticated using (%s)', p_table, v_change);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, v_change);
end $$;

create or replace function public.crewden_records_of(p_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_workspace constant uuid := (select workspace_id from public.crewden_employees where id = p_id);
  v_is_own constant boolean := p_id = any (app.my_people());
  v_is_reader constant boolean := p_id = any (app.my_paper_people());
  v_is_judged constant boolean := p_id = any (app.my_judged_people());
  v_open constant text[] := array(
    select unnest('{held,own,asked,given,booked,shared,hr}'::text[]) where v_workspace = any (app.my_hr_workspaces())
    union all select unnest('{private,cases}'::text[]) where v_workspace = any (app.my_case_workspaces())
    union all select 'pay' where v_workspace = any (app.my_pay_workspaces('payroll.view')));
  k record;
  v_count int;
  v_counts jsonb := '{}';
begin
  for k in select * from app.people_kinds where people <> '{}' loop
    continue when v_is_judged and k.owner_right = any ('{hr,cases}');
    continue when k.owner_right <> all (v_open) and not (v_is_own and k.owner_right <> all ('{hr,cases}') or v_is_reader and k.is_paper);
    execute format('select count(*) from public.%I where (%s) and (%s)', k.name,
      (select string_agg(format('%I = $1', c), ' or ') from unnest(k.people) c), case when k.owner_right = any (v_open) and not v_is_judged then 'true' else k.seen end)
    into v_count using p_id;
    if v_count > 0 then v_counts := v_counts || jsonb_build_object(k.name, v_count); end if;
  end loop;
  return v_counts;
end $$;

select app.offer('public.crewden_records_of(uuid)', 'authenticated');

create or replace function app.my_paper_people() returns uuid[] language sql stable security definer set search_path = '' as $$
  select app.my_people() || array(
    select e.id from public.crewden_employees e
    join public.workspace_members m on m.workspace_id = e.workspace_id and m.user_id = e.account_id and m.role = 'guest'
    where e.account_id = auth.uid() and e.employment_status = any ('{terminated,resigned}'))
$$;

create or replace function app.my_judged_people() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(e.id), '{}') from public.crewden_employees e
  -- Guests among them: the accountant of one company's books may work here, too.
  where e.workspace_id = any ((select app.my_workspaces('guest'))::uuid[])
    and (e.account_id = auth.uid() or e.account_id is null and lower(trim(e.email)) = any (
      array(select app.my_email() union all select email from app.former_addresses where user_id = auth.uid()))) and exists (
    select from public.workspace_members m
    where m.workspace_id = e.workspace_id and m.user_id <> auth.uid() and (app.role_rank(m.role) >= 3
      or exists (select from public.crewden_roles r where r.workspace_id = m.workspace_id and r.user_id = m.user_id)))
$$;

create or replace function app.keep_former_address() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into app.former_addresses (user_id, email) values (old.id, lower(old.email)) on conflict do nothing;
  return null;
end $$;

create or replace function public.crewden_me(p_workspace_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'person_ids', (select coalesce(jsonb_agg(id order by employment_status = any ('{terminated,resigned}'), created_at desc), '[]')
      from public.crewden_employees where id = any ((select app.my_paper_people())::uuid[]) and workspace_id = p_workspace_id),
    'has_left', p_workspace_id <> all (app.my_workplaces()),
    'judged', to_jsonb(app.my_judged_people()),
    'is_hr', p_workspace_id = any (app.my_hr_workspaces()),
    'handles_cases', p_workspace_id = any (app.my_case_workspaces()),
    'sees_pay', p_workspace_id = any (app.my_pay_workspaces('payroll.view')),
    'edits_pay', p_workspace_id = any (app.my_pay_workspaces('payroll.edit')),
    'currency', app.people_currency(p_workspace_id),
    'company_country', (select address ->> 'country' from public.ledgra_companies where workspace_id = p_workspace_id order by created_at, id limit 1),
    'has_finance', exists (select from public.ledgra_companies where workspace_id = p_workspace_id),
    -- Where finance itself is closed to somebody, no button leads there.
    'runs_payroll', exists (select from public.ledgra_companies where workspace_id = p_workspace_id and id = any (app.my_finance_companies('payroll.edit'))),
    'pays_in', to_jsonb(app.my_paying_companies()),
    'claims_expenses', exists (select from public.ledgra_companies where workspace_id = p_workspace_id and id = any (app.my_finance_companies('expenses.edit'))))
  where p_workspace_id = any (app.my_workplaces())
    or exists (select from public.crewden_employees where workspace_id = p_workspace_id and id = any ((select app.my_paper_people())::uuid[]))
$$;

select app.offer('public.crewden_me(uuid)', 'authenticated');

create or replace function public.crewden_my_payslips(p_workspace_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  with mine as (
    select 'hr-' || id as id from public.crewden_employees where workspace_id = p_workspace_id and id = any ((select app.my_paper_people())::uuid[])
    union select e.id::text from public.ledgra_employees e where e.crewden_id = any ((select app.my_paper_people())::uuid[])
  )
  select coalesce(jsonb_agg(jsonb_build_object('id', l.id, 'period_start', r.pay_period_start, 'period_end', r.pay_period_end, 'paid_on', r.payment_date,
    'currency', r.currency, 'gross_pay', l.gross_pay, 'net_pay', l.net_pay, 'payslip_id', (
      select id from public.ledgra_payslips p where p.pay_run_line_id = l.id order by created_at desc limit 1)) order by r.pay_period_end desc, l.id), '[]')
  from mine join public.ledgra_pay_run_lines l on l.employee_id = mine.id join public.ledgra_pay_runs r on r.id = l.pay_run_id
  join public.ledgra_companies c on c.id = r.company_id and c.workspace_id = p_workspace_id
  where r.status = 'paid'
$$;

select app.offer('public.crewden_my_payslips(uuid)', 'authenticated');

create or replace function public.crewden_my_payslip(p_payslip_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select p.pdf_data from public.ledgra_payslips p join public.ledgra_pay_runs r on r.id = p.pay_run_id
  join public.ledgra_companies c on c.id = r.company_id
  where p.id = p_payslip_id and r.status = 'paid' and p.employee_id in (
    select 'hr-' || h.id from public.crewden_employees h where h.workspace_id = c.workspace_id and h.id = any ((select app.my_paper_people())::uuid[])
    union select e.id::text from public.ledgra_employees e join public.crewden_employees h on h.id = e.crewden_id
    where h.workspace_id = c.workspace_id and h.id = any ((select app.my_paper_people())::uuid[]))
$$;

select app.offer('public.crewden_my_payslip(uuid)', 'authenticated');

create or replace function app.dealwright_notify(
  p_user_id uuid, p_workspace_id uuid, p_type text, p_title text, p_message text, p_deal_id uuid
) returns void language sql security definer set search_path = '' as $$
  insert into public.dealwright_notifications (user_id, workspace_id, type, title, message, deal_id)
  select m.user_id, m.workspace_id, p_type, p_title, coalesce(p_message, ''), p_deal_id from public.workspace_members m
  where m.user_id = p_user_id and m.workspace_id = p_workspace_id and m.role <> 'guest' and not exists (
    select from public.dealwright_notification_prefs p
    where p.user_id = m.user_id and p.workspace_id = m.workspace_id and p_type = any (p.muted))
$$;

create or replace function public.ledgra_invite_member(
  p_company_id uuid, p_email text, p_role text default null, p_role_id uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_workspace constant uuid := (select workspace_id from public.ledgra_companies where id = p_company_id);
  v_letter jsonb;
begin
  perform app.require_finance(p_company_id, 'admin');
  v_letter := app.invite_guest(v_workspace, v_email, 'fiscora', p_company_id);
  insert into public.ledgra_members as m (company_id, email, role, role_id) values (p_company_id, v_email, p_role, p_role_id)
  on conflict (company_id, email) do update set role = excluded.role, role_id = excluded.role_id;
  return v_letter || jsonb_build_object('company', (select name from public.ledgra_companies where id = p_company_id));
end $$;

select app.offer('public.ledgra_invite_member(uuid,text,text,uuid)', 'authenticated');

create or replace function app.guard_delegation() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_rule jsonb;
begin
  new.delegate_email := lower(trim(new.delegate_email));
  if new.status = 'revoked' then
    -- What was handed over comes back.
    perform public.schedule_work('inkseal-delegation', jsonb_build_object('delegation_id', new.id), now(), format('%s revoked', new.id));
    return new;
  end if;
  if tg_op = 'UPDATE' and old.status in ('revoked', 'expired') then
    raise exception 'This delegation has ended. Make a new one.' using errcode = 'PT409';
  elsif new.delegate_email !~ '^\S+@\S+$' then
    raise exception 'Enter the e-mail address of whoever stands in.' using errcode = 'PT422';
  elsif new.delegate_email = (select lower(email) from auth.users where id = new.delegator_id) then
    raise exception 'Choose someone other than yourself.' using errcode = 'PT422';
  elsif not app.has_proven_address() then
    raise exception 'Confirm your own e-mail address first: only then is it certain whose signature is handed over.' using errcode = 'PT422';
  end if;
  for v_rule in select rule from public.inkseal_delegation_policies where workspace_id = new.workspace_id and is_active loop
    if v_rule ->> 'kind' = 'members_only' and not exists (
      select from public.workspace_members m join auth.users u on u.id = m.user_id
      where m.workspace_id = new.workspace_id and m.role <> 'guest' and lower(u.email) = new.delegate_email) then
      raise exception 'Here only members of the workspace may stand in.' using errcode = 'PT422';
    elsif v_rule ->> 'kind' = 'most_days' and coalesce(new.ends_on - new.starts_on >= (v_rule ->> 'days')::integer, true) then
      raise exception 'Here a delegation ends after at most % days.', v_rule ->> 'days' using errcode = 'PT422';
    elsif v_rule ->> 'kind' = 'reason' and coalesce(trim(new.reason), '') = '' then
      raise exception 'Here a delegation needs a reason.' using errcode = 'PT422';
    end if;
  end loop;
  new.status := case when new.ends_on < current_date then 'expired' when new.starts_on > current_date then 'pending' else 'active' end;
  perform public.schedule_work('inkseal-delegation', jsonb_build_object('delegation_id', new.id),
    greatest(now(), new.starts_on::timestamptz), format('%s %s', new.id, clock_timestamp()));
  if new.ends_on is not null then
    perform public.schedule_work('inkseal-delegation', jsonb_build_object('delegation_id', new.id),
      new.ends_on::timestamptz + interval '1 day', format('%s until %s', new.id, new.ends_on));
  end if;
  return new;
end $$;

create or replace function app.tell_owner(p_document public.inkseal_documents, p_type text, p_title text, p_text text default null)
returns void language sql set search_path = '' as $$
  insert into public.inkseal_notifications (workspace_id, user_id, document_id, type, title, description, document_name)
  select p_document.workspace_id, m.user_id, p_document.id, p_type, p_title, p_text, p_document.title
  from public.workspace_members m
  where m.workspace_id = p_document.workspace_id and m.role <> 'guest' and m.user_id = coalesce(p_document.owner_id, p_document.created_by)
$$;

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

drop trigger tie_account on public.workspace_invitations;
create trigger tie_account after update of accepted_at on public.workspace_invitations for each row
  when (new.employee_id is not null and old.accepted_at is null and new.accepted_at is not null) execute function app.tie_account();

create trigger keep_former_address after update of email on auth.users for each row
  when (old.email is distinct from new.email and old.email is not null) execute function app.keep_former_address();
create trigger end_ways_back after delete on public.workspace_members for each row execute function app.end_ways_back();

select app.rule_people(format('public.%I', name)::regclass, false) from app.people_kinds where is_paper;

-- Guests read a workspace's name, and not which of its rows were changed.
alter policy dealwright_contacts on public.kept_changes using (list = 'dealwright_contacts' and scope_id = any ((select app.my_workspaces())::uuid[]));
alter policy dealwright_deals on public.kept_changes using (list = 'dealwright_deals' and scope_id = any ((select app.my_workspaces())::uuid[]));
alter policy dealwright_activities on public.kept_changes using (list = 'dealwright_activities' and scope_id = any ((select app.my_workspaces())::uuid[]));
alter policy assistra_tickets on public.kept_changes using (list = 'assistra_tickets' and scope_id = any ((select app.my_workspaces())::uuid[]));

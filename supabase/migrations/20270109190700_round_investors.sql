-- Several may invest in a round. It closes with them again, and what they brought may buy no whole number of shares.
alter table public.sharewick_funding_rounds add column other_investors jsonb not null default '[]'
  check (jsonb_typeof(other_investors) = 'array');
comment on column public.sharewick_funding_rounds.other_investors is
  'Who invested beside the lead when the round was last closed: [{"name", "amount"}].';

-- A grant that was cancelled or declined was outstanding until then.
alter table public.sharewick_option_grants add column closed_on date;
comment on column public.sharewick_option_grants.closed_on is 'When somebody cancelled or declined the grant.';

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.end_place(e public.crewden_employees) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_account constant uuid := coalesce(e.account_id, app.member_with(e.workspace_id, e.email));
  v_role constant text := (select role from public.workspace_members where workspace_id = e.workspace_id and user_id = v_account);
begin
  -- Whoever looks after the whole system can set a colleague's password, whatever is closed to them here.
  if exists (select from public.user_roles where user_id = v_account and role = 'super_admin') then
    perform app.tell_person(e.workspace_id, array(
      select m.user_id from public.workspace_members m
      where m.workspace_id = e.workspace_id and m.user_id <> v_account
        and (m.role = 'owner' or exists (select from public.user_roles r where r.user_id = m.user_id and r.role = 'super_admin'))),
      format('%s %s has left, and still administers this whole system', e.first_name, e.last_name), 'Another administrator ends that in Wardel', 'person/' || e.id);
  end if;
  if v_role is null or v_role = 'guest' then return; end if;
  if app.role_rank(v_role) >= 3 or e.account_id is null then
    perform app.tell_person(e.workspace_id, array(
      select user_id from public.workspace_members
      where workspace_id = e.workspace_id and app.role_rank(role) >= case when app.role_rank(v_role) >= 3 then 4 else 3 end and user_id <> v_account),
      format('%s %s has left, and is still %s here', e.first_name, e.last_name, case when v_role = 'viewer' then 'a viewer' else 'an ' || v_role end),
      'Say whether their account stays open', 'person/' || e.id);
    return;
  end if;
  insert into app.ended_places (workspace_id, user_id, role, books, appointment)
  values (e.workspace_id, e.account_id, v_role,
    (select jsonb_agg(to_jsonb(m)) from public.ledgra_members m join public.ledgra_companies c on c.id = m.company_id
      where c.workspace_id = e.workspace_id and m.user_id = e.account_id),
    (select to_jsonb(r) from public.crewden_roles r where workspace_id = e.workspace_id and user_id = e.account_id))
  on conflict (workspace_id, user_id) do update set role = excluded.role, books = excluded.books, appointment = excluded.appointment;
  update public.workspace_members set role = 'guest' where workspace_id = e.workspace_id and user_id = e.account_id;
  perform app.tell_admins(e, format('%s %s has left, and is now a guest here', e.first_name, e.last_name),
    format('They were %s. If that is wrong, their account can be opened again', case when v_role = 'viewer' then 'a viewer' else 'an ' || v_role end));
end $$;

create or replace function app.tell_admins(e public.crewden_employees, p_title text, p_detail text) returns void
language sql security definer set search_path = '' as $$
  select app.tell_person(e.workspace_id, array(
    select user_id from public.workspace_members
    where workspace_id = e.workspace_id and app.role_rank(role) >= 3 and user_id is distinct from auth.uid()), p_title, p_detail, 'person/' || e.id)
$$;

create or replace function app.give_place_back(e public.crewden_employees) returns void language plpgsql security definer set search_path = '' as $$
declare v app.ended_places;
begin
  delete from app.ended_places where workspace_id = e.workspace_id and user_id = e.account_id returning * into v;
  update public.workspace_members set role = v.role where workspace_id = v.workspace_id and user_id = v.user_id and role = 'guest';
  if not found then return; end if;
  perform app.tell_admins(e, format('%s %s is %s here again', e.first_name, e.last_name, case when v.role = 'viewer' then 'a viewer' else 'an ' || v.role end),
    'HR has taken back their last day, or left their account open');
  insert into public.ledgra_members (company_id, email, role, role_id)
  select m.company_id, m.email, m.role, m.role_id from jsonb_populate_recordset(null::public.ledgra_members, v.books) m
  join public.ledgra_companies c on c.id = m.company_id and c.workspace_id = v.workspace_id
  left join public.ledgra_roles r on r.id = m.role_id where m.role_id is null or r.id is not null
  on conflict (company_id, email) do nothing;
  -- Whoever corrects a day gives nothing of their own.
  update public.ledgra_members m set is_vouched = b.is_vouched from jsonb_populate_recordset(null::public.ledgra_members, v.books) b
  where m.company_id = b.company_id and m.user_id = v.user_id;
  insert into public.crewden_roles (workspace_id, user_id, sees_pay, handles_cases, created_by)
  select workspace_id, user_id, sees_pay, handles_cases, created_by from jsonb_populate_record(null::public.crewden_roles, v.appointment) r
  where user_id is not null on conflict (workspace_id, user_id) do nothing;
end $$;

create or replace function app.note_closing() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_closed constant text[] := '{cancelled,canceled,declined,expired}';
begin
  if new.status <> all (v_closed) then
    new.closed_on := null;
  elsif old.status <> all (v_closed) then
    new.closed_on := (select app.people_day(workspace_id) from public.sharewick_companies where id = new.company_id);
  end if;
  return new;
end $$;

create or replace function app.end_with_service() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_known constant date := app.service_ends(new.shareholder_id, new.grant_date);
  v_last_day constant date := nullif(v_known, 'infinity');
begin
  -- A copy from elsewhere has days that nobody here has entered.
  if tg_op = 'INSERT' then new.hr_last_day := null; end if;
  if v_known is null then return new; end if;
  -- What was declined or cancelled while they worked here had ended before, and cost nothing.
  if new.hr_last_day is null and new.status = any ('{cancelled,canceled,declined,expired}') then return new; end if;
  if tg_op = 'UPDATE' and new.termination_date is distinct from old.termination_date then
    if new.termination_date = v_last_day then new.hr_last_day := v_last_day; end if;
    return new;
  end if;
  if new.termination_date is not distinct from new.hr_last_day or new.termination_date = v_last_day then
    new.termination_date := v_last_day;
    new.hr_last_day := v_last_day;
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.

drop trigger end_with_service on public.sharewick_option_grants;
create trigger end_with_service before insert or update of shareholder_id, grant_date, status, termination_date on public.sharewick_option_grants
  for each row execute function app.end_with_service();
create trigger note_closing before update of status on public.sharewick_option_grants
  for each row when (new.status is distinct from old.status) execute function app.note_closing();
drop trigger log_changed on public.sharewick_option_grants;
create trigger log_changed after update or delete on public.sharewick_option_grants
  for each row execute function app.log_changed('grant', 'recipient_name', '{measured_with,hr_last_day,closed_on}');

alter table public.sharewick_option_grants disable trigger user;
-- The log knows when grants were closed that are on record.
update public.sharewick_option_grants g set closed_on = (
  select (max(l.created_at) at time zone 'utc')::date from public.sharewick_audit_log l
  where l.entity_type = 'grant' and l.entity_id = g.id and 'status' = any (l.changed_fields))
where status = any ('{cancelled,canceled,declined,expired}');
-- Whoever left was given a last day for these, too, and with it their cost.
update public.sharewick_option_grants set termination_date = null, hr_last_day = null
where status = any ('{cancelled,canceled,declined,expired}') and termination_date = hr_last_day
  and (status = 'declined' or closed_on < termination_date);
alter table public.sharewick_option_grants enable trigger user;

-- A class that a round left empty kept its price when the round was closed again at another one.
with sold as (
  select t.share_class_id, t.price_per_share as price, t.shares - coalesce(
    (select sum(r.shares) from public.sharewick_transactions r where r.reversed_transaction_id = t.id), 0) as left_over
  from public.sharewick_transactions t
  where t.round_id is not null and t.reversed_transaction_id is null and t.share_class_id is not null
), priced as (
  select share_class_id, min(price) filter (where left_over > 0) as price, sum(left_over) as shares,
    array_agg(price) filter (where left_over = 0) as former
  from sold group by share_class_id having count(distinct price) filter (where left_over > 0) = 1
)
update public.sharewick_share_classes c set price_per_share = p.price, original_issue_price = p.price,
  conversion_price = case when c.conversion_price < coalesce(c.original_issue_price, c.price_per_share)
    then least(c.conversion_price, p.price) else p.price end
from priced p
where c.id = p.share_class_id and c.class_type = 'preferred' and c.issued_shares <= p.shares and p.price > 0
  and coalesce(c.original_issue_price, c.price_per_share) = any (p.former)
  and coalesce(c.original_issue_price, c.price_per_share) <> all (
    select price from sold s where s.share_class_id = c.id and s.left_over > 0);

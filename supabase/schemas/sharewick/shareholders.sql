-- A class has issued what its holders hold, whatever is written there.
create or replace function app.shares_held(p_class uuid) returns bigint language sql stable set search_path = '' as $$
  select coalesce(sum(shares), 0)::bigint from public.sharewick_shareholders
  where share_class_id = p_class and archived_at is null
$$;

-- Whoever changes a holding, the class follows.
create or replace function app.follow_holdings() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_classes uuid[];
begin
  if tg_op = 'INSERT' then
    select array_agg(distinct share_class_id) into v_classes from after_change;
  elsif tg_op = 'DELETE' then
    select array_agg(distinct share_class_id) into v_classes from before_change;
  else
    select array_agg(distinct id) into v_classes
    from (select share_class_id from after_change union select share_class_id from before_change) c (id);
  end if;
  -- Someone who changes other holdings of the class at the same time is waited for, and counted.
  perform from public.sharewick_share_classes where id = any (v_classes) order by id for update;
  update public.sharewick_share_classes set issued_shares = app.shares_held(id)
  where id = any (v_classes) and issued_shares <> app.shares_held(id);
  return null;
end $$;

-- A holder whose address was wrong, or changes, takes the link along; the old address opens nothing.
create or replace function app.follow_holder_address() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.sharewick_portal_tokens
  set email = case when new.email like '%_@_%' then lower(trim(new.email)) end
  where shareholder_id = new.id and email = lower(trim(old.email));
  return null;
end $$;

-- The first profile block in a holder's notes, and the notes without any of the identifying fields.
create or replace function app.part_identity(p_notes text, out notes text, out identity jsonb)
language plpgsql immutable set search_path = '' as $$
declare
  v_fields constant text[] := array['tax_residency', 'tax_id', 'kyc_status', 'nationality', 'date_of_birth',
    'id_type', 'id_number', 'id_expiry'];
  v_json text;
  v_profile jsonb;
begin
  notes := p_notes;
  for v_json in
    select b.parts[1] from regexp_matches(p_notes,
      '<!--sharewick:profile-->((?:(?!<!--).)*)<!--/sharewick:profile-->', 'g') b (parts)
  loop
    begin
      v_profile := v_json::jsonb;
    exception when others then
      continue;
    end;
    continue when jsonb_typeof(v_profile) <> 'object' or not v_profile ?| v_fields;
    identity := coalesce(identity, (
      select jsonb_object_agg(key, nullif(trim(value), '')) from jsonb_each_text(v_profile) where key = any (v_fields)));
    -- A block's text never holds the beginning of a marker.
    notes := replace(notes, v_json, replace((v_profile - v_fields)::text, '<!--', '\u003c!--'));
  end loop;
end $$;

-- Whoever writes notes, a form, an import or a restored backup: the identifying fields of their profile
-- go where they belong. A field that the profile doesn't name stays as it was; an empty one is cleared.
create or replace function app.keep_identity_apart() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_parted record;
begin
  select * into v_parted from app.part_identity(new.notes);
  if v_parted.identity is null then return new; end if;
  new.notes := v_parted.notes;
  insert into public.sharewick_shareholder_identities as i (company_id, shareholder_id, tax_residency, tax_id,
    kyc_status, nationality, date_of_birth, id_type, id_number, id_expiry)
  select new.company_id, new.id, p.tax_residency, p.tax_id, p.kyc_status, p.nationality, p.date_of_birth,
    p.id_type, p.id_number, p.id_expiry
  from jsonb_populate_record(null::public.sharewick_shareholder_identities, v_parted.identity) p
  on conflict (shareholder_id) do update set (tax_residency, tax_id, kyc_status, nationality, date_of_birth,
    id_type, id_number, id_expiry) = (
      select p.tax_residency, p.tax_id, p.kyc_status, p.nationality, p.date_of_birth, p.id_type, p.id_number, p.id_expiry
      from jsonb_populate_record(i, v_parted.identity) p)
  -- An id that belongs to another company changes nothing there.
  where i.company_id = excluded.company_id;
  return new;
end $$;

-- Whoever stands in the ledger can't be deleted: the entries would lose who they are about, and the register
-- the shares that they issued. Archiving keeps both.
create or replace function app.keep_holder_on_record() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- A company that is being deleted takes its holders along.
  if exists (select from public.sharewick_companies where id = old.company_id) and exists (
    select from public.sharewick_transactions where company_id = old.company_id
      and old.id in (shareholder_id, from_shareholder_id, to_shareholder_id)
  ) then
    raise exception '% stands in the ledger. Archive them instead.', old.name using errcode = '23503';
  elsif exists (select from public.sharewick_companies where id = old.company_id) and exists (
    -- HR ends the vesting of whoever leaves by way of their holder: without one it would go on.
    select from public.sharewick_option_grants where company_id = old.company_id and shareholder_id = old.id
      and archived_at is null and status <> all ('{cancelled,canceled,declined,expired}')
  ) then
    raise exception '% holds options. Archive them instead.', old.name using errcode = '23503';
  end if;
  return old;
end $$;

-- Nobody gives themselves shares, whichever way they are recorded. The address says whose they are.
create or replace function app.guard_own_shares() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_me constant text := app.my_email();
  v_was_mine constant boolean := tg_op = 'UPDATE' and lower(trim(old.email)) is not distinct from v_me;
  v_is_mine constant boolean := lower(trim(new.email)) is not distinct from v_me;
begin
  if v_me is not null and (v_was_mine or v_is_mine)
    and (new.shares > case tg_op when 'UPDATE' then old.shares else 0 end or tg_op = 'UPDATE' and v_was_mine <> v_is_mine and new.shares > 0)
    and not new.company_id = any (app.my_managed_companies()) and not app.is_new_company(new.company_id)
  then
    raise exception 'Nobody records shares of their own. Ask a workspace admin.' using errcode = '42501';
  end if;
  return new;
end $$;

-- The same for what becomes shares later. The column with the holder's address is named by the trigger.
create or replace function app.guard_own_paper() returns trigger language plpgsql set search_path = '' as $$
declare v_company constant uuid := coalesce(new.company_id, old.company_id);
begin
  if app.my_email() in (lower(trim(to_jsonb(old) ->> tg_argv[0])), lower(trim(to_jsonb(new) ->> tg_argv[0])))
    and not v_company = any (app.my_managed_companies()) and not app.is_new_company(v_company)
  then
    raise exception 'Nobody records investments of their own. Ask a workspace admin.' using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;

-- The holders of a company as the caller may see them. Investors see everybody, and holders themselves, but
-- what the company has noted about people is for those who work on its records, and so is where to write to them.
create or replace function public.sharewick_holders(p_company_id uuid) returns setof public.sharewick_shareholders
language plpgsql stable security definer set search_path = '' as $$
declare
  v_sees_all constant boolean := p_company_id = any (app.my_companies('ownership'));
  v_holder public.sharewick_shareholders;
begin
  if p_company_id = any (app.my_companies('records')) then
    return query select * from public.sharewick_shareholders where company_id = p_company_id;
    return;
  end if;
  for v_holder in
    select * from public.sharewick_shareholders where company_id = p_company_id and (v_sees_all
      or lower(email) = app.my_email() and p_company_id = any (app.my_member_companies()))
  loop
    v_holder.notes := null;
    if lower(v_holder.email) is distinct from app.my_email() then v_holder.email := null; end if;
    return next v_holder;
  end loop;
end $$;
select app.offer('public.sharewick_holders(uuid)', 'authenticated');

-- Whoever passed on all of their shares. Their rows keep the class that they had, or past days would tell of another.
create or replace function public.sharewick_emptied_holders(p_company_id uuid) returns uuid[]
language sql stable set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.sharewick_shareholders
  where company_id = p_company_id and shares = 0 and archived_at is null and id in (
    select from_shareholder_id from public.sharewick_transactions
    where company_id = p_company_id and reversed_transaction_id is null)
$$;
select app.offer('public.sharewick_emptied_holders(uuid)', 'authenticated');

-- The same for its rounds, whose notes also say of which type they are.
create or replace function public.sharewick_rounds(p_company_id uuid) returns setof public.sharewick_funding_rounds
language plpgsql stable security definer set search_path = '' as $$
declare v_round public.sharewick_funding_rounds;
begin
  if p_company_id = any (app.my_companies('records')) then
    return query select * from public.sharewick_funding_rounds where company_id = p_company_id;
  elsif p_company_id = any (app.my_companies('ownership')) then
    for v_round in select * from public.sharewick_funding_rounds where company_id = p_company_id loop
      v_round.notes := (
        select string_agg(line, e'\n') from regexp_split_to_table(v_round.notes, '\r?\n') line
        where line ~* '^(Round type:\s*(convertible|priced)|Currency:\s*[a-z]{3})\s*$');
      return next v_round;
    end loop;
  end if;
end $$;
select app.offer('public.sharewick_rounds(uuid)', 'authenticated');

-- The shares of a closed round stand in the ledger on its day.
create or replace function app.keep_round_day() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.sharewick_transactions where round_id = old.id) then
    raise exception 'The shares of % stand in the ledger on its day. Take back the closing to change it.', old.name
      using errcode = '23503';
  end if;
  return new;
end $$;

-- People stand in a row for each class that they hold, and on each paper, by their name and address. Whoever takes
-- another is changed in all of them at once, or would count as two.
create or replace function public.sharewick_rename_person(
  p_company_id uuid, p_name text, p_former_email text, p_email text,
  p_holder_ids uuid[], p_grant_ids uuid[], p_safe_ids uuid[], p_warrant_ids uuid[]
) returns void language plpgsql set search_path = '' as $$
declare v_former constant text := nullif(lower(trim(p_former_email)), '');
begin
  update public.sharewick_shareholders
  set name = p_name, email = case when lower(trim(email)) = v_former then p_email else email end
  where company_id = p_company_id and id = any (p_holder_ids);
  update public.sharewick_option_grants
  set recipient_name = p_name, recipient_email = case when lower(trim(recipient_email)) = v_former then p_email else recipient_email end
  where company_id = p_company_id and id = any (p_grant_ids);
  update public.sharewick_safes
  set investor_name = p_name, investor_email = case when lower(trim(investor_email)) = v_former then p_email else investor_email end
  where company_id = p_company_id and id = any (p_safe_ids);
  update public.sharewick_warrants
  set holder_name = p_name, holder_email = case when lower(trim(holder_email)) = v_former then p_email else holder_email end
  where company_id = p_company_id and id = any (p_warrant_ids);
end $$;
select app.offer('public.sharewick_rename_person(uuid,text,text,text,uuid[],uuid[],uuid[],uuid[])', 'authenticated');

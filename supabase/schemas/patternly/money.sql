-- Buying and selling templates. The payment service holds the money and says what became of it: what is stored here follows from
-- its answers alone, whoever asked for them, in whichever order and however often. All amounts are in hundredths of their currency.

-- A sale that waits for its payment. Whoever presses twice comes back to the same one; in another window, which the payment page
-- couldn't lead back to, it is a sale of its own.
create or replace function public.begin_patternly_purchase(p_template_id uuid, p_workspace_id uuid, p_buyer_id uuid, p_way_back text)
returns public.patternly_purchases
language plpgsql security definer set search_path = '' as $$
declare
  v_listing public.patternly_listings;
  v_price public.patternly_template_pricing;
  v_account public.patternly_payment_accounts;
  v public.patternly_purchases;
begin
  select * into v_listing from public.patternly_listings where template_id = p_template_id;
  select * into v_price from public.patternly_template_pricing where template_id = p_template_id for share;
  select * into v_account from public.patternly_payment_accounts where workspace_id = v_price.workspace_id;
  if v_listing.template_id is null or v_price.is_active is not true or v_price.price_minor = 0 then
    raise exception 'This template isn’t for sale.' using errcode = 'PT409', detail = 'not_for_sale';
  elsif v_price.workspace_id = p_workspace_id then
    raise exception 'This template is your own.' using errcode = 'PT409', detail = 'own';
  elsif v_account.charges_enabled is not true then
    raise exception 'Its seller can’t be paid at the moment.' using errcode = 'PT409', detail = 'account';
  elsif exists (select from public.patternly_purchases
    where template_id = p_template_id and workspace_id = p_workspace_id and status in ('paid', 'refunding'))
  then
    raise exception 'Your workspace has this template already.' using errcode = 'PT409', detail = 'bought';
  end if;
  perform pg_advisory_xact_lock(hashtextextended(p_template_id::text || p_workspace_id, 0));
  select * into v from public.patternly_purchases
  where template_id = p_template_id and workspace_id = p_workspace_id and buyer_id = p_buyer_id and status = 'open' and way_back = p_way_back
    and price_minor = v_price.price_minor and currency = v_price.currency and created_at > now() - interval '20 hours'
  order by created_at desc limit 1;
  if v.id is null then
    insert into public.patternly_purchases
      (template_id, template_title, seller_workspace_id, workspace_id, buyer_id, way_back, price_minor, currency, royalty_minor)
    values (p_template_id, v_listing.title, v_price.workspace_id, p_workspace_id, p_buyer_id, p_way_back, v_price.price_minor, v_price.currency,
      v_price.price_minor::bigint * v_price.royalty_percent / 100)
    returning * into v;
    perform app.patternly_plan_payments();
  end if;
  return v;
end $$;
select app.offer('public.begin_patternly_purchase(uuid,uuid,uuid,text)', 'service_role');

-- Brings a sale in line with what the payment service says of it:
--   state     "open", "ended" or "paid"
--   payment   its payment, and "charge" what was taken
--   amount, currency, returned   what was paid and what of it went back
--   disputed  whether the buyer's bank holds it back or has taken it
-- Gives what is to be done next: "refund" where somebody paid for what the workspace had already, or can no longer have.
create or replace function public.settle_patternly_purchase(p_id uuid, p_facts jsonb) returns text language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_purchases;
  v_returned int := coalesce((p_facts ->> 'returned')::int, 0);
  -- Their bank holds the money until that is decided, and nobody gets it back twice.
  v_is_disputed constant boolean := coalesce((p_facts ->> 'disputed')::boolean, false);
  v_is_vain boolean;
  v_copies uuid[];
  v_template public.patternly_templates;
begin
  select * into v from public.patternly_purchases where id = p_id for update;
  if v.id is null then return null; end if;
  if p_facts ->> 'state' = 'ended' and v.status = 'open' then
    update public.patternly_purchases set status = 'ended' where id = v.id;
  end if;
  if p_facts ->> 'state' is distinct from 'paid' then return null; end if;
  if (p_facts ->> 'amount')::int <> v.price_minor or upper(p_facts ->> 'currency') <> v.currency then
    raise exception 'The payment for % is % %, and % % was asked for.', v.id, p_facts ->> 'amount', p_facts ->> 'currency', v.price_minor, v.currency;
  end if;

  if v.status in ('open', 'ended') then
    perform pg_advisory_xact_lock(hashtextextended(v.template_id::text || v.workspace_id, 0));
    v_is_vain := not exists (select from public.patternly_listings where template_id = v.template_id) or exists (select from public.patternly_purchases
      where template_id = v.template_id and workspace_id = v.workspace_id and status in ('paid', 'refunding'));
    update public.patternly_purchases set status = case when v_is_vain then 'refunded' else 'paid' end, paid_at = now(),
      payment_id = p_facts ->> 'payment', charge_id = p_facts ->> 'charge', refunded_at = case when v_is_vain then now() end
    where id = v.id returning * into v;
    if v_is_vain then return case when v_returned < v.price_minor and not v_is_disputed then 'refund' end; end if;
    if v.seller_workspace_id is not null then
      insert into public.patternly_earnings (purchase_id, workspace_id, currency, gross_minor, royalty_minor)
      values (v.id, v.seller_workspace_id, v.currency, v.price_minor, v.royalty_minor) on conflict do nothing;
      select * into v_template from public.patternly_templates where id = v.template_id;
      perform app.notify(v_template, 'sold', array(
        select user_id from public.workspace_members where workspace_id = v.seller_workspace_id and role in ('owner', 'admin')),
        jsonb_build_object('notice', format('“%s” was sold', v_template.title), 'place', 'templates/insights/earnings'));
    end if;
  end if;

  -- The seller's part goes back with the buyer's money.
  update public.patternly_purchases set returned_minor = greatest(returned_minor, v_returned) where id = v.id returning * into v;
  update public.patternly_earnings set reversed_minor = case
      when v.status in ('refunding', 'refunded') or v_is_disputed then royalty_minor
    else least(royalty_minor, ceil(royalty_minor::numeric * v.returned_minor / v.price_minor)::int) end
  where purchase_id = v.id;
  if v.returned_minor >= v.price_minor and v.status <> 'refunded' then
    update public.patternly_purchases set status = 'refunded', refunded_at = now() where id = v.id;
    select array_agg(id) into v_copies from public.patternly_templates where purchase_id = v.id;
    delete from public.patternly_templates where id = any (v_copies);
  end if;
  return case when v.status in ('refunding', 'refunded') and v.returned_minor < v.price_minor and not v_is_disputed then 'refund' end;
end $$;
select app.offer('public.settle_patternly_purchase(uuid,jsonb)', 'service_role');

-- Gives a purchase back: within 14 days, until the first document is made of it. The copies go at once, and the money follows.
create or replace function public.begin_patternly_refund(p_id uuid, p_user_id uuid) returns public.patternly_purchases
language plpgsql security definer set search_path = '' as $$
declare v public.patternly_purchases;
begin
  select * into v from public.patternly_purchases where id = p_id for update;
  if v.id is null or not exists (select from public.workspace_members where workspace_id = v.workspace_id and user_id = p_user_id
    and (role in ('owner', 'admin') or role = 'editor' and v.buyer_id = p_user_id))
  then
    raise exception 'Only whoever bought it, or an admin, gives a purchase back.' using errcode = '42501';
  elsif v.status in ('refunding', 'refunded') then return v;
  elsif v.status <> 'paid' then raise exception 'This was never paid.' using errcode = 'PT409', detail = 'unpaid';
  elsif v.used_at is not null then
    raise exception 'Documents were made of this template, so it can’t be given back.' using errcode = 'PT409', detail = 'used';
  elsif v.paid_at < now() - interval '14 days' then
    raise exception 'A template can be given back within 14 days.' using errcode = 'PT409', detail = 'late';
  end if;
  delete from public.patternly_templates where purchase_id = v.id;
  update public.patternly_purchases set status = 'refunding' where id = v.id returning * into v;
  -- Nothing of it is paid out while the money is on its way.
  update public.patternly_earnings set reversed_minor = royalty_minor where purchase_id = v.id;
  return v;
end $$;
select app.offer('public.begin_patternly_refund(uuid,uuid)', 'service_role');

-- With the first document that is made of it, a purchase is kept. Also where the template is a copy of the copy.
create or replace function app.patternly_note_use() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.patternly_purchases p set used_at = now()
  from public.patternly_templates t where t.purchase_id = p.id and p.used_at is null and t.id in (select template_id from added);
  return null;
end $$;

-- What a workspace can be paid now: sales that can no longer be given back, less what went back after it was paid out.
create or replace function app.patternly_due_earnings(p_workspace_id uuid, p_currency text) returns setof public.patternly_earnings
language sql stable security definer set search_path = '' as $$
  select e.* from public.patternly_earnings e join public.patternly_purchases p on p.id = e.purchase_id
  where e.workspace_id = p_workspace_id and e.currency = p_currency and e.royalty_minor - e.reversed_minor <> e.transferred_minor
    and (e.royalty_minor - e.reversed_minor < e.transferred_minor or p.used_at is not null or p.paid_at < now() - interval '14 days')
    and not exists (select from public.patternly_payout_parts t join public.patternly_payouts o on o.id = t.payout_id
      where t.earning_id = e.id and o.status = 'processing')
$$;

-- Claims what is due, so that it is paid once. What a seller owes is taken off the first sales.
create or replace function public.begin_patternly_payout(p_workspace_id uuid, p_currency text, p_user_id uuid) returns public.patternly_payouts
language plpgsql security definer set search_path = '' as $$
declare
  v_payout public.patternly_payouts;
  v_earning record;
  v_owed int;
  v_taken int;
begin
  perform from public.patternly_payment_accounts where workspace_id = p_workspace_id and payouts_enabled for update;
  if not found then raise exception 'Connect the account that is to be paid first.' using errcode = 'PT409', detail = 'account'; end if;
  select coalesce(sum(transferred_minor - (royalty_minor - reversed_minor)) filter (where royalty_minor - reversed_minor < transferred_minor), 0)
  into v_owed from app.patternly_due_earnings(p_workspace_id, p_currency);
  insert into public.patternly_payouts (workspace_id, currency, total_minor, requested_by) values (p_workspace_id, p_currency, 0, p_user_id)
  returning * into v_payout;
  for v_earning in
    select id, royalty_minor - reversed_minor - transferred_minor as due from app.patternly_due_earnings(p_workspace_id, p_currency)
    order by royalty_minor - reversed_minor < transferred_minor desc, created_at, id
  loop
    v_taken := case when v_earning.due > 0 then least(v_owed, v_earning.due) else 0 end;
    v_owed := v_owed - v_taken;
    insert into public.patternly_payout_parts (payout_id, earning_id, amount_minor, sent_minor)
    values (v_payout.id, v_earning.id, v_earning.due, greatest(v_earning.due, 0) - v_taken);
  end loop;
  update public.patternly_payouts set total_minor = (select coalesce(sum(sent_minor), 0) from public.patternly_payout_parts where payout_id = v_payout.id)
  where id = v_payout.id returning * into v_payout;
  if v_payout.total_minor = 0 then
    raise exception 'Nothing can be paid out in % yet. Sales are yours once they can no longer be given back.', p_currency using errcode = 'PT409', detail = 'nothing';
  end if;
  return v_payout;
end $$;
select app.offer('public.begin_patternly_payout(uuid,text,uuid)', 'service_role');

-- Notes a transfer, or that none was needed for a part. With the last one the payout is done.
create or replace function public.keep_patternly_transfer(p_part_id uuid, p_transfer_id text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.patternly_payouts;
begin
  select o.* into v from public.patternly_payout_parts t join public.patternly_payouts o on o.id = t.payout_id where t.id = p_part_id for update of o;
  if v.status is distinct from 'processing' then return; end if;
  update public.patternly_payout_parts set transfer_id = p_transfer_id where id = p_part_id and sent_minor > 0;
  if exists (select from public.patternly_payout_parts where payout_id = v.id and sent_minor > 0 and transfer_id is null) then return; end if;
  -- The sales of a payout always cover what was owed, or there would have been nothing to pay.
  update public.patternly_earnings e set transferred_minor = transferred_minor + t.amount_minor
  from public.patternly_payout_parts t where t.payout_id = v.id and t.earning_id = e.id;
  update public.patternly_payouts set status = 'paid', paid_at = now() where id = v.id;
end $$;
select app.offer('public.keep_patternly_transfer(uuid,text)', 'service_role');

-- What a workspace sold and was paid, by currency. A sale whose money went back is none.
create or replace function public.patternly_earnings_summary(p_workspace_id uuid)
returns table (currency text, gross int, royalty int, pending int, available int, paid int, count int) language sql stable security definer set search_path = '' as $$
  select e.currency, coalesce(sum(gross_minor) filter (where reversed_minor < royalty_minor), 0)::int, sum(royalty_minor - reversed_minor)::int,
    sum(greatest(royalty_minor - reversed_minor - transferred_minor, 0))::int,
    greatest((select coalesce(sum(d.royalty_minor - d.reversed_minor - d.transferred_minor), 0) from app.patternly_due_earnings(p_workspace_id, e.currency) d), 0)::int,
    sum(transferred_minor)::int, (count(*) filter (where reversed_minor < royalty_minor))::int
  from public.patternly_earnings e where workspace_id = p_workspace_id and p_workspace_id = any (app.my_workspaces('admin')) group by 1 order by 1
$$;
select app.offer('public.patternly_earnings_summary(uuid)', 'authenticated');

-- Has a sale looked at, now or at a time.
create or replace function public.wake_patternly_sale(p_id uuid, p_at timestamptz default now()) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.wake_work('patternly-sale', p_at, jsonb_build_object('purchase_id', p_id, 'lane', p_id));
end $$;
select app.offer('public.wake_patternly_sale(uuid,timestamp with time zone)', 'service_role');

-- Goes on with what was given up while the payment service couldn't be reached.
create or replace function public.resume_patternly_payments() returns void language plpgsql security definer set search_path = '' as $$
begin
  perform public.wake_patternly_sale(id) from public.patternly_purchases
  where status in ('open', 'refunding') and session_id is not null and created_at < now() - interval '20 hours';
  perform app.wake_work('patternly-payout', now(), jsonb_build_object('payout_id', id, 'lane', id)) from public.patternly_payouts
  where status = 'processing' and created_at < now() - interval '20 hours';
end $$;
select app.offer('public.resume_patternly_payments()', 'service_role');

-- Each day, once anybody wanted to buy something: what an outage left open, and what buyers and their banks took back.
create or replace function app.patternly_plan_payments() returns void language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.patternly_purchases where session_id is not null or created_at > now() - interval '2 days') then
    perform app.wake_work('patternly-payments', now() + interval '1 day');
  end if;
end $$;

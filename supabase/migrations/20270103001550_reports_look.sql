-- What a sealed report says of itself, beyond what its digest holds.

-- The balance of the books, the difference and the moment of signing follow from what is sealed. A report where
-- they don't follow any more was changed; one where they do keeps the digest that it always had.
alter function app.seal_of(uuid) rename to seal_of_lines;
create function app.seal_of(p_report_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select case
    when r.sealed_at is null or r.sealed_at = s.signed_off_at and r.difference = r.closing_balance - r.ledger_balance
      and r.ledger_balance = r.opening_balance + (
        select coalesce(sum(app.signed_sum(t.txn_type, t.amount)), 0) from public.ledgra_bank_transactions t
        where t.reconciliation_report_id = r.id and t.status <> 'excluded')
    then app.seal_of_lines(r.id)
    else encode(sha256(convert_to(concat_ws('|', app.seal_of_lines(r.id), r.ledger_balance, r.difference, r.sealed_at, s.signed_off_at), 'utf8')), 'hex')
  end
  from public.ledgra_reconciliation_reports r
  left join public.ledgra_reconciliation_signoffs s on s.report_id = r.id and s.revoked_at is null
  where r.id = p_report_id
$$;

-- An archive that was only incomplete and then turns out to be tampered with is told of again, and at once.
create function app.tell_of_worse_alert() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.escalated_at := null;
  new.escalated_to := null;
  perform public.schedule_work('fiscora-archive-alert', jsonb_build_object('alert_id', new.id), now(), new.id || ' critical');
  return new;
end $$;
create trigger tell_of_worse before update of severity on public.ledgra_archive_alerts
  for each row when (old.severity = 'warning' and new.severity = 'critical') execute function app.tell_of_worse_alert();

-- The sealed months that weren't what was signed when they were last looked at. Settling their alert tells why, but
-- doesn't make them right again; signing them anew does.
create function public.ledgra_changed_reconciliations(p_company_id uuid) returns setof uuid
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'banking.view');
  return query select r.id from public.ledgra_reconciliation_reports r
  cross join lateral (
    select seal_ok, statement_ok from public.ledgra_reconciliation_archive_verifications
    where report_id = r.id and ran_at > r.sealed_at order by ran_at desc limit 1) last_check
  where r.company_id = p_company_id and r.status = 'signed_off' and not (last_check.seal_ok and last_check.statement_ok is distinct from false);
end $$;
select app.offer('public.ledgra_changed_reconciliations(uuid)', 'authenticated');

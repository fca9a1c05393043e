-- All that changed what invoices or bills are open for, each on its own day: the document itself, and below 0 what was paid or
-- credited; then what was taken back of either. Whatever says what somebody owed adds these up.
create or replace function app.owed_moves(p_kind text, p_company_id uuid, p_to date default null, p_contact_id uuid default null)
returns table (document_id uuid, date date, sort int, what text, amount numeric)
language sql stable security definer set search_path = '' as $$
  with documents as materialized (
    select d.id, d.date, d.total, d.paid_before, case when d.status = 'void' then coalesce(app.voided_on(d.journal_entry_id), d.date) end as void_on
    from (
      select id, issue_date as date, total, paid_before, status, journal_entry_id from public.ledgra_invoices
      where p_kind = 'invoice' and company_id = p_company_id and status not in ('draft', 'cancelled') and (p_contact_id is null or contact_id = p_contact_id)
      union all
      select id, issue_date, total, paid_before, status, journal_entry_id from public.ledgra_bills
      where p_kind = 'bill' and company_id = p_company_id and status <> 'draft' and (p_contact_id is null or contact_id = p_contact_id)
    ) d
  ), settled as (
    select p.invoice_id as document_id, p.payment_date as date, 'payment' as what, p.amount, null::date as taken_back_on
    from public.ledgra_invoice_payments p where p_kind = 'invoice' and p.company_id = p_company_id
    union all
    select p.bill_id, p.payment_date, 'payment', p.amount, null
    from public.ledgra_bill_payments p where p_kind = 'bill' and p.company_id = p_company_id
    union all
    select coalesce(u.invoice_id, u.bill_id), u.date,
      case when u.vendor_credit_id is not null then 'vendor_credit' when u.retainer_id is not null then 'retainer' else 'credit_note' end, u.amount, null
    from public.ledgra_credit_uses u where u.company_id = p_company_id
    union all
    select coalesce(s.invoice_id, s.bill_id), s.date, s.what, s.amount, s.taken_back_on
    from public.ledgra_settled_before s where s.company_id = p_company_id
  ), moves (document_id, date, sort, what, amount) as (
    -- What was voided on its own day never was.
    select id, date, 0, p_kind, total from documents where void_on is distinct from date
    union all select id, void_on, 3, 'void', -total from documents where void_on <> date
    union all select id, date, 1, 'paid_before', -paid_before from documents where paid_before > 0
    union all select d.id, s.date, 2, s.what, -s.amount from settled s join documents d on d.id = s.document_id
    union all select d.id, s.taken_back_on, 3, 'taken_back', s.amount from settled s join documents d on d.id = s.document_id where s.taken_back_on is not null
  )
  select * from moves where p_to is null or date <= p_to
$$;

-- What each invoice or bill was open for on a day, in its own currency and in the company's, whatever was paid, credited or
-- voided since. Below 0, it was paid before its own day.
create or replace function app.owed_on(p_kind text, p_company_id uuid, p_day date)
returns table (id uuid, open numeric, base_total numeric, base_paid numeric, base_open numeric)
language sql stable security definer set search_path = '' as $$
  with sums as (
    select document_id, coalesce(sum(amount) filter (where what in (p_kind, 'void')), 0) as total,
      -coalesce(sum(amount) filter (where what not in (p_kind, 'void')), 0) as paid
    from app.owed_moves(p_kind, p_company_id, p_day) group by 1
  ), rated as (
    -- A cent that was paid on top isn't owed.
    select s.document_id, s.total, case when s.total > 0 then least(s.paid, s.total) else s.paid end as paid, d.rate
    from sums s join (
      select id, coalesce(exchange_rate, 1) as rate from public.ledgra_invoices where p_kind = 'invoice' and company_id = p_company_id
      union all select id, coalesce(exchange_rate, 1) from public.ledgra_bills where p_kind = 'bill' and company_id = p_company_id
    ) d on d.id = s.document_id
  )
  select document_id, total - paid, round(total / rate, digits), round(paid / rate, digits), round(total / rate, digits) - round(paid / rate, digits)
  from rated, (select app.booked_digits(base_currency) as digits from public.ledgra_companies where id = p_company_id) c
  where total <> paid
$$;

-- What all invoices or bills were open for at the end of a day, or are by now.
create or replace function app.documents_due(p_company_id uuid, p_kind text, p_day date) returns numeric
language sql stable security definer set search_path = '' as $$
  select case when p_day is null then (select sum(due) from app.reported_documents(p_company_id, p_kind))
    else (select sum(base_open) from app.owed_on(p_kind, p_company_id, p_day)) end
$$;

-- Who owed what on a day, as the control account held it then.
create or replace function public.ledgra_aged_detail(p_company_id uuid, p_kind text, p_as_of date) returns json
language plpgsql stable security definer set search_path = '' as $$
declare
  v_kind constant text := case p_kind when 'ap' then 'bill' else 'invoice' end;
begin
  perform app.require_reports(p_company_id);
  return (
    with open as (
      select coalesce(d.contact_id::text, '__none__') as contact_id,
        coalesce(nullif(trim(c.display_name), ''), c.name, '(Unassigned)') as contact_name,
        d.id, coalesce(nullif(d.number, ''), '—') as number, d.date, d.due_date, greatest(p_as_of - d.due_date, 0) as late,
        o.base_total as total, o.base_paid as paid, o.base_open as due
      from app.owed_on(v_kind, p_company_id, p_as_of) o
      join app.reported_documents(p_company_id, v_kind) d on d.id = o.id
      left join public.ledgra_contacts c on c.id = d.contact_id
      where o.base_open <> 0
    ), aged as (
      select *, case when late = 0 then 'current' when late <= 30 then 'days30' when late <= 60 then 'days60'
        when late <= 90 then 'days90' else 'over90' end as bucket from open
    )
    select coalesce(json_agg(json_build_object('contactId', contact_id, 'contactName', contact_name, 'documents', documents,
      'subtotal', subtotal) order by outstanding desc, contact_name, contact_id), '[]')
    from (
      select contact_id, contact_name, sum(due) as outstanding,
        json_agg(json_build_object('id', id, 'number', number, 'issueDate', date, 'dueDate', due_date, 'daysOverdue', late,
          'total', total, 'paid', paid, 'outstanding', due, 'bucket', bucket) order by coalesce(due_date, date), date, number) as documents,
        json_build_object('total', sum(total), 'paid', sum(paid), 'outstanding', sum(due),
          'current', coalesce(sum(due) filter (where bucket = 'current'), 0), 'days30', coalesce(sum(due) filter (where bucket = 'days30'), 0),
          'days60', coalesce(sum(due) filter (where bucket = 'days60'), 0), 'days90', coalesce(sum(due) filter (where bucket = 'days90'), 0),
          'over90', coalesce(sum(due) filter (where bucket = 'over90'), 0)) as subtotal
      from aged group by 1, 2) groups);
end $$;
select app.offer('public.ledgra_aged_detail(uuid,text,date)', 'authenticated');

-- What changed a customer's account, by invoice.
create or replace function app.customer_moves(p_contact_id uuid)
returns table (date date, sort int, what text, number text, currency text, amount numeric, invoice_id uuid)
language sql stable security definer set search_path = '' as $$
  select m.date, m.sort, case m.what when 'paid_before' then 'payment' else m.what end, i.invoice_number, i.currency, m.amount, i.id
  from app.owed_moves('invoice', (select company_id from public.ledgra_contacts where id = p_contact_id), null, p_contact_id) m
  join public.ledgra_invoices i on i.id = m.document_id
$$;
